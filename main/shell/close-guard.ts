/** Asks before a close, a quit or a reload that would lose a running answer, unfinished uploads or what is not saved. */
import { app, type BrowserWindow, dialog } from "electron";
import { channels } from "../../bridge/channels";
import { type CloseLoss, closeLoss, closeLossWords, countOf } from "../../shared/chats/closing-question";
import { listen, send } from "./channels";

/** A live page shows the question within this time; else the system's own dialog asks. */
const CLOSE_ASK_ACK_MS = 1500;
const KEEP_OPEN = 0;
const CLOSE_ANYWAY = 1;

type Question = {
  id: number;
  reloads?: true;
  window: BrowserWindow;
  words: ReturnType<typeof closeLossWords>;
  answer: (closes: boolean) => void;
  timer?: NodeJS.Timeout;
};

let countTurns = () => 0;
let uploads = 0;
let unsaved = false;
let isCloseConfirmed = false;
let isQuitAsked = false;
let open: Question | undefined;
let nextId = 1;

/** Unfinished uploads, as the window last counted them. */
export const activeUploads = (): number => uploads;

export const hasUnsaved = (): boolean => unsaved;

export function registerUploadGuardHandlers(activeTurns: () => number): void {
  countTurns = activeTurns;
  listen(channels.uploads.setActiveCount, (count) => {
    uploads = countOf(count);
  });
  listen(channels.closeGuard.setUnsaved, (isUnsaved) => {
    unsaved = isUnsaved === true;
  });
  listen(channels.closeGuard.shown, (id) => {
    if (open && open.id === id) clearTimeout(open.timer);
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
    const loss = closeLoss({ turns: countTurns(), uploads, unsaved });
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
    unsaved = false;
    if (open?.window === window) takeQuestion()?.answer(false);
  });
}

/** For an install: asks the same question and leaves the window open. True when nothing, or nothing dear, is lost. */
export function confirmLoss(window: BrowserWindow): Promise<boolean> {
  const loss = closeLoss({ turns: countTurns(), uploads, unsaved });
  if (!loss) return Promise.resolve(true);
  return new Promise((done) => {
    if (!ask(window, loss, done)) done(false);
  });
}

/** Loads the page anew. Answers that are being written go on: the desktop process writes them. */
export function reloadPage(window: BrowserWindow): void {
  const loss = closeLoss({ turns: 0, uploads, unsaved });
  const reload = () => {
    if (!window.isDestroyed()) window.webContents.reload();
  };
  if (loss) ask(window, loss, (reloads) => reloads && reload(), "reload");
  else reload();
}

/** For the quit into an installer, which already runs: nothing may stop it. The answer guards the windows again. */
export function letClose(): () => void {
  isCloseConfirmed = true;
  return () => {
    isCloseConfirmed = false;
  };
}

/** False when a question is open already, whose answer then decides. */
function ask(
  window: BrowserWindow,
  loss: CloseLoss,
  answer: Question["answer"],
  step: "close" | "reload" = "close",
): boolean {
  if (open) {
    // A page that still shows it changes nothing; one that was loaded anew or hangs has lost it.
    show(open);
    return false;
  }
  open = { id: nextId, window, words: closeLossWords(loss, step), answer, ...(step === "reload" && { reloads: true }) };
  nextId += 1;
  show(open);
  return true;
}

function show(question: Question): void {
  const { id, window, words, reloads } = question;
  clearTimeout(question.timer);
  if (window.webContents.isDestroyed() || window.webContents.isCrashed()) {
    askNatively(question);
    return;
  }
  if (window.isMinimized()) window.restore();
  window.show();
  window.focus();
  question.timer = setTimeout(askNatively, CLOSE_ASK_ACK_MS, question);
  send(window, channels.closeGuard.onAsk, { id, ...words, ...(reloads && { reloads }) });
}

function takeQuestion(): Question | undefined {
  const question = open;
  open = undefined;
  clearTimeout(question?.timer);
  return question;
}

function askNatively({ window, words: { title, lines }, answer, reloads }: Question): void {
  takeQuestion();
  const chosen = dialog.showMessageBoxSync(window, {
    type: "warning",
    title,
    message: title,
    detail: lines.join("\n\n"),
    buttons: reloads ? ["Don't reload", "Reload anyway"] : ["Keep Tolvo open", "Close anyway"],
    defaultId: KEEP_OPEN,
    cancelId: KEEP_OPEN,
  });
  answer(chosen === CLOSE_ANYWAY);
}
