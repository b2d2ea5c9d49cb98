import { catchFileDrops } from "../kit/file-drops";
import { watchHistory } from "../platform/leave-guard";
import { connectEarly } from "../platform/session/sync-client";
import { keepDraftsForNextStart } from "../platform/unsent-text";
import { connectCrashReports } from "./crash-reports";
import { applyResumeRoute, saveResumeRoute } from "./updates/return-after-restart";
import { restartBusyReasons, touchedSinceLaunch, watchForTouch } from "./updates/when-to-restart";

/** What the window has to do once, before anything is drawn. */
export function startWindow(): void {
  connectEarly();
  connectCrashReports();
  const root = document.documentElement;
  root.dataset.platform = api.app.platform;
  if (api.app.platform === "darwin") root.style.setProperty("--scroll-bar", `${widthOfBars()}px`);
  root.classList.add("tolvo-tokens");
  applyResumeRoute();
  watchHistory();
  watchForTouch();
  catchFileDrops();
  keepDraftsForNextStart();
  // Here and not in the router: a link that starts the application comes long before the user is let in.
  api.nav.onOpenPath((path) => {
    window.location.hash = path;
  });
  api.updater.onRestartCheck(() => ({ busy: restartBusyReasons(), touched: touchedSinceLaunch() }));
  api.updater.onAutoInstalling(() => saveResumeRoute());
}

/** None where a Mac lays them over the page, as it does unless a mouse is connected. */
function widthOfBars(): number {
  const box = document.createElement("div");
  box.style.overflow = "scroll";
  document.body.append(box);
  const width = box.offsetWidth - box.clientWidth;
  box.remove();
  return width;
}
