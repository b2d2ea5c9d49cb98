/** Fetches the list of changes from the web site after an update, and passes what is new to the window. */
import { app } from "electron";
import { channels } from "../../bridge/channels";
import { getFreshAccessToken } from "../account";
import { WEB_URL } from "../account/endpoints";
import { resilientFetch } from "../account/network";
import { handle } from "../shell/channels";
import { reportError } from "../shell/report";
import { sendWhenLoaded } from "../shell/send-when-loaded";
import { liveWindow } from "../shell/window";
import { createWhatsNew } from "./news-after-update";

/**
 * The request handler is registered before the check starts, so a window that asks for pending
 * news finds it in place. Nothing is fetched while the function itself runs, apart from the check
 * it starts in a packaged build.
 */
export function initWhatsNew(): void {
  const news = createWhatsNew({
    folder: app.getPath("userData"),
    version: app.getVersion(),
    getAccessToken: getFreshAccessToken,
    fetchFeed: (token) =>
      resilientFetch(
        `${WEB_URL}/api/changelog`,
        { headers: { authorization: `Bearer ${token}` } },
        { idempotent: true, attempts: 2, attemptTimeoutMs: 10_000 },
      ),
    // The window is looked up when there is something to show, not at start-up, when it may not
    // exist yet.
    show: (payload) => sendWhenLoaded(liveWindow(), channels.whatsNew.onShow, payload),
    reportError: (area, error) => reportError(area, error, undefined, { message: true }),
    now: Date.now,
  });
  handle(channels.whatsNew.pending, news.pending);
  // The check is not awaited, so start-up doesn't wait for the network.
  if (app.isPackaged) void news.check();
}
