/** Asks before a close or a quit that would lose a running answer or unfinished uploads. */
import { app, type BrowserWindow, dialog } from "electron";
import { channels } from "../../bridge/channels";
import { listen, send } from "./channels";
import { type CloseLoss, closeLoss, closeLossWords, countOf } from "./close-loss";

/** A live page shows the question within this time; else the system's own dialog asks. */
const CLOSE_ASK_ACK_MS = 1500;
const KEEP_OPEN = 0;
const CLOSE_ANYWAY = 1;

type Question = { id: number; window: BrowserWindow; timer: NodeJS.Timeout; answer: (closes: boolean) => void };

let countTurns = () => 0;
let uploads = 0;
let isCloseConfirmed = false;
let isQuitAsked = false;
let open: Question | undefined;
let nextId = 1;

/** Unfinished uploads, as the window last counted them. */
export const activeUploads = (): number => uploads;

export function registerUploadGuardHandlers(activeTurns: () => number): void {
  countTurns = activeTurns;
  listen(channels.uploads.setActiveCount, (count) => {
    uploads = countOf(count);
  });
  listen(channels.closeGuard.shown, (id) => {
    if (open?.id === id) clearTimeout(open.timer);
  });
  listen(channels.closeGuard.answer, (id, closes) => {
    if (open?.id === id) takeQuestion()?.answer(closes === true);
  });
  app.on("before-quit", () => {
    isQuitAsked = true;
  });
}

export function attachUploadCloseGuard(window: BrowserWindow): void {
  isCloseConfirmed = false;
  window.on("close", (event) => {
    const loss = closeLoss({ turns: countTurns(), uploads });
    if (isCloseConfirmed || !loss) return;
    event.preventDefault();
    ask(window, loss, (closes) => {
      if (!closes) {
        isQuitAsked = false;
        return;
      }
      isCloseConfirmed = true;
      if (isQuitAsked) app.quit();
      else if (!window.isDestroyed()) window.close();
    });
  });
  window.on("closed", () => {
    uploads = 0;
    if (open?.window === window) takeQuestion()?.answer(false);
  });
}

/** For an install: asks the same question and leaves the window open. True when nothing, or nothing dear, is lost. */
export function confirmLoss(window: BrowserWindow): Promise<boolean> {
  const loss = closeLoss({ turns: countTurns(), uploads });
  if (!loss) return Promise.resolve(true);
  return new Promise((done) => {
    if (!ask(window, loss, done)) done(false);
  });
}

/** For the quit into an installer, which already runs: nothing may stop it. The answer guards the windows again. */
export function letClose(): () => void {
  isCloseConfirmed = true;
  return () => {
    isCloseConfirmed = false;
  };
}

/** False when a question is open already, which a second attempt to close leaves alone. */
function ask(window: BrowserWindow, loss: CloseLoss, answer: Question["answer"]): boolean {
  if (open) return false;
  const words = closeLossWords(loss);
  if (window.webContents.isDestroyed() || window.webContents.isCrashed()) {
    answer(askNatively(window, words));
    return true;
  }
  if (window.isMinimized()) window.restore();
  window.show();
  window.focus();
  const id = nextId;
  nextId += 1;
  const timer = setTimeout(() => {
    if (open?.id !== id) return;
    takeQuestion();
    if (!window.isDestroyed()) answer(askNatively(window, words));
  }, CLOSE_ASK_ACK_MS);
  open = { id, window, timer, answer };
  send(window, channels.closeGuard.onAsk, { id, ...words });
  return true;
}

function takeQuestion(): Question | undefined {
  const question = open;
  open = undefined;
  clearTimeout(question?.timer);
  return question;
}

function askNatively(window: BrowserWindow, { title, lines }: { title: string; lines: string[] }): boolean {
  const chosen = dialog.showMessageBoxSync(window, {
    type: "warning",
    title,
    message: title,
    detail: lines.join("\n\n"),
    buttons: ["Keep Tolvo open", "Close anyway"],
    defaultId: KEEP_OPEN,
    cancelId: KEEP_OPEN,
  });
  return chosen === CLOSE_ANYWAY;
}
