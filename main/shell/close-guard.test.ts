/*
 * Plays both sides of a close: a test closes or reloads a window, then answers the guard's
 * question as the page would. The guard's handlers are registered once, and its upload count,
 * unsaved flag, open question and quit flag live in its module, so they carry over between tests,
 * while each test gets a fresh window and one running answer. A test that leaves its window open
 * has to put back what it changed. `app.quit` is mocked, so a confirmed quit can be counted
 * without ending the run.
 */
import { mkdtempSync } from "node:fs";
import { rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { app, BrowserWindow } from "electron";
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { channels } from "../../bridge/channels";
import { dispatch } from "../../local/shell/ipc";
import { shellScript } from "../../local/shell/script";
import { closeBrowser, BrowserWindow as StandInWindow } from "../../local/shell/window";
import { closeLoss, closeLossWords } from "../../shared/chats/closing-question";
import { attachUploadCloseGuard, confirmLoss, letClose, registerUploadGuardHandlers, reloadPage } from "./close-guard";

const folder = mkdtempSync(join(tmpdir(), "tolvo-guard-"));
const quit = vi.spyOn(app, "quit").mockImplementation(() => {});
let turns = 0;
let window: BrowserWindow;

beforeAll(async () => {
  vi.stubEnv("TOLVO_HEADLESS", "1");
  app.setPath("userData", folder);
  // Electron quits by itself after the last window closes unless someone listens; an empty
  // listener is enough to turn that off.
  app.on("window-all-closed", () => {});
  await app.whenReady();
  // The guard calls this function at each close, so a test changes the count by assigning `turns`.
  registerUploadGuardHandlers(() => turns);
});
beforeEach(() => {
  turns = 1;
  window = new BrowserWindow();
  // Attaching also clears a confirmation left by an earlier test, which would let this window
  // close unasked.
  attachUploadCloseGuard(window);
});
afterAll(async () => {
  await closeBrowser();
  await rm(folder, { recursive: true, force: true, maxRetries: 20, retryDelay: 200 });
});

/** Says something as the window's own page does. */
function say({ name }: { name: string }, ...args: unknown[]) {
  const { webContents } = StandInWindow.fromId(window.id) ?? {};
  if (webContents)
    dispatch(name, { sender: webContents, senderFrame: { url: "http://localhost:1/", parent: null } }, args);
}

/**
 * Gives the id of the question that the guard sends during the close, or 0 when it sends none. Ids
 * start at 1, so 0 matches no question.
 */
function closeAndHearQuestion(): number {
  const send = vi.spyOn(window.webContents, "send");
  window.close();
  const [, question] = send.mock.calls[0] ?? [];
  send.mockRestore();
  return (question as { id: number } | undefined)?.id ?? 0;
}

test("a window closes at once when nothing would be lost", () => {
  turns = 0;
  window.close();
  expect(window.isDestroyed()).toBe(true);
});

test("a window with unsaved words asks before it closes, until they are saved", () => {
  turns = 0;
  say(channels.closeGuard.setUnsaved, true);
  // The window is closed while the arguments are worked out, so the question is open before its
  // answer arrives.
  say(channels.closeGuard.answer, closeAndHearQuestion(), false);
  expect(window.isDestroyed()).toBe(false);
  say(channels.closeGuard.setUnsaved, false);
  window.close();
  expect(window.isDestroyed()).toBe(true);
});

test("a page that speaks of no question is passed over", () => {
  const failures = vi.spyOn(console, "error");
  say(channels.closeGuard.shown);
  // With no question open, the missing id equals `undefined` and the handler goes on, but finds
  // nothing to take.
  say(channels.closeGuard.answer);
  expect(failures).not.toHaveBeenCalled();
  failures.mockRestore();
});

test("the page is asked, and its answer holds", () => {
  const id = closeAndHearQuestion();
  expect(window.isDestroyed()).toBe(false);
  say(channels.closeGuard.shown, id);
  say(channels.closeGuard.answer, id + 1, true); // of another question
  expect(window.isDestroyed()).toBe(false);
  say(channels.closeGuard.answer, id, false);

  // Staying confirms nothing, so the next close asks again, under a new id.
  say(channels.closeGuard.answer, closeAndHearQuestion(), true);
  expect(window.isDestroyed()).toBe(true);
  expect(quit).not.toHaveBeenCalled();
});

test("the system asks when the page does not show the question in time", async () => {
  shellScript.answer("showMessageBoxSync", 1);
  // No `shown` follows, so the guard's timer of 1500 ms runs out and the system's dialog gives the
  // scripted 1, which closes.
  const id = closeAndHearQuestion();
  await vi.waitFor(() => expect(window.isDestroyed()).toBe(true));
  // The dialog has already taken the question, so a late answer from the page matches nothing.
  say(channels.closeGuard.answer, id, false);
});

test("a page that has lost the question is asked it again, and the system when it can't show it", async () => {
  const id = closeAndHearQuestion();
  say(channels.closeGuard.shown, id);
  expect(closeAndHearQuestion()).toBe(id); // for a page that still shows it, nothing changes
  say(channels.closeGuard.shown, id);
  shellScript.answer("showMessageBoxSync", 1);
  // Asking again starts the timer anew, and without a `shown` this time the dialog decides.
  expect(closeAndHearQuestion()).toBe(id);
  await vi.waitFor(() => expect(window.isDestroyed()).toBe(true));
});

test("a quit goes on after the answer, and is forgotten when the user stays", () => {
  app.emit("before-quit");
  say(channels.closeGuard.answer, closeAndHearQuestion(), true);
  expect(quit).toHaveBeenCalledOnce();
  // The mocked quit closes no window; this close stands for the one a real quit makes, and the
  // confirmation lets it through.
  window.close();
  expect(window.isDestroyed()).toBe(true);
});

test("a reload asks about uploads and unsaved words, and not about answers, which go on", () => {
  const reload = vi.spyOn(window.webContents, "reload").mockImplementation(() => {});
  reloadPage(window);
  expect(reload).toHaveBeenCalledOnce();
  say(channels.uploads.setActiveCount, 271);
  const send = vi.spyOn(window.webContents, "send");
  reloadPage(window);
  expect(reload).toHaveBeenCalledOnce();
  const question = send.mock.lastCall?.[1] as { id: number };
  // The array must match in length too: one line, although `turns` is 1.
  expect(question).toMatchObject({
    title: "Reload Tolvo?",
    reloads: true,
    lines: [expect.stringMatching(/^271 files/)],
  });
  say(channels.closeGuard.answer, question.id, true);
  expect(reload).toHaveBeenCalledTimes(2);
  expect(window.isDestroyed()).toBe(false);
  // The window stays open, so no `closed` event resets the count for the next test.
  say(channels.uploads.setActiveCount, 0);
});

test("an install asks too, but leaves the window to the installer's quit", async () => {
  const send = vi.spyOn(window.webContents, "send");
  const ask = () => {
    // The question is sent before `confirmLoss` returns, so its id can be read while the answer is
    // still pending.
    const answer = confirmLoss(window);
    return { answer, id: (send.mock.lastCall?.[1] as { id: number } | undefined)?.id };
  };
  const stay = ask();
  say(channels.closeGuard.answer, stay.id, false);
  expect(await stay.answer).toBe(false);
  const go = ask();
  say(channels.closeGuard.answer, go.id, true);
  expect(await go.answer).toBe(true);
  expect(window.isDestroyed()).toBe(false);

  const guardAgain = letClose();
  guardAgain();
  // Guarded again, this close only opens a question. The next one passes, and its `closed` event
  // answers that question with false.
  window.close();
  expect(window.isDestroyed()).toBe(false);
  letClose();
  window.close();
  expect(window.isDestroyed()).toBe(true);

  turns = 0;
  expect(await confirmLoss(window)).toBe(true);
});

test("the question names what would be lost", () => {
  // Text is no count, `NaN` becomes 0 and 2.7 is cut to 2.
  expect(closeLoss({ turns: 0, uploads: "3" })).toBeUndefined();
  expect(closeLoss({ turns: Number.NaN, uploads: 2.7 })).toEqual({
    turns: 0,
    uploads: 2,
    unsaved: false,
  });
  const { lines } = closeLossWords({ turns: 1, uploads: 3, unsaved: false });
  expect(lines).toHaveLength(2);
  expect(lines[1]).toMatch(/^3 files are still uploading/);
  expect(closeLossWords({ turns: 0, uploads: 1, unsaved: false }).lines[0]).toMatch(
    /^1 file is still uploading.* If you close now/,
  );
  expect(closeLossWords({ turns: 1, uploads: 0, unsaved: false }, "sign out").lines[0]).toMatch(/If you sign out now/);
});
