/** Connects the updates that install themselves with the window and the running work that a restart would end. */
import { app, powerMonitor } from "electron";
import { channels, innerChannels } from "../../bridge/channels";
import { activeAgentTurns } from "../host";
import { handle, listen, send } from "../shell/channels";
import { activeUploads, hasUnsaved } from "../shell/close-guard";
import { reportError } from "../shell/report";
import { liveWindow } from "../shell/window";
import { getUpdaterSnapshot, performInstall } from "../updater";
import { createAutoInstall, TICK_MS } from "./ticker";

export function startAutoInstall(): void {
  if (!app.isPackaged) return;
  const { tick, hearReply } = createAutoInstall({
    snapshot: getUpdaterSnapshot,
    hasWindow: () => liveWindow() !== undefined,
    ask: (question) => send(liveWindow(), innerChannels.restartCheck, question),
    announce: (install) => send(liveWindow(), channels.updater.onAutoInstalling, install),
    install: performInstall,
    activeTurns: activeAgentTurns,
    activeUploads,
    systemIdleS: () => powerMonitor.getSystemIdleTime(),
    reportError: (area, error) => reportError(area, error, undefined, { message: true }),
    now: () => new Date(),
  });
  listen(innerChannels.restartCheckReply, hearReply);
  setInterval(() => {
    // The install would ask about what is not saved, and nobody may be there to answer.
    if (!hasUnsaved()) void tick();
  }, TICK_MS);
}

/** Tells the window what the desktop process has under way, which a restart would end. */
export function registerMainBusyHandler(): void {
  handle(channels.updater.mainBusy, () => ({
    turns: activeAgentTurns(),
    uploads: activeUploads(),
    unsaved: hasUnsaved(),
  }));
}
