// @vitest-environment happy-dom
import { act, cleanup, render, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { uploadRefusal } from "../../files/uploads/upload-gate";
import { showChannelSwitch } from "../../platform/update-channel-switch";
import { UpdateScreens } from ".";
import { followAccount } from "./beta-sync";
import { parsePayload } from "./whats-new-dialog";

/**
 * Keeps the latest listener for each event, and must not be emptied between tests:
 * `required-version` subscribes to `onPolicy` once per module, so later tests still reach it
 * through the entry from the first render.
 */
const listeners = new Map<string, (payload?: unknown) => void>();
/**
 * Makes a fake subscribe function for one event. Its unsubscribe does nothing; a new listener
 * simply replaces the old one.
 */
const on = (name: string) => (listener: (payload?: unknown) => void) => {
  listeners.set(name, listener);
  return () => {};
};
/**
 * `mainBusy` reads this at each call, so a test can change it while the screens are mounted.
 */
let busy = { turns: 0, uploads: 0 };
/**
 * By default the call doesn't settle, as when the application closes before an answer comes.
 */
const quitAndInstall = vi.fn(() => new Promise<void>(() => {}));
const checkNow = vi.fn();

// The fake clock and the `api` global have to be in place before the render, whose effects start
// timers and subscribe at once.
beforeEach(() => {
  vi.useFakeTimers();
  localStorage.clear();
  busy = { turns: 0, uploads: 0 };
  quitAndInstall.mockClear();
  const events = ["onDownloaded", "onWithdrawn", "onOpenCheck", "onStalled", "onInstallStalled", "onPolicy"];
  const updater = {
    ...Object.fromEntries(events.map((name) => [name, on(name)])),
    mainBusy: async () => busy,
    // Leaves the first question open, so the policy changes only by what a test pushes.
    policy: () => new Promise(() => {}),
    quitAndInstall,
    checkNow,
  };
  vi.stubGlobal("api", { updater, app: { quit: async () => {} } });
  vi.spyOn(console, "warn").mockImplementation(() => {});
  render(<UpdateScreens />);
});
// React unmounts first, while its portals are still in the body; emptying the body then removes
// what a test put there by hand.
afterEach(() => {
  cleanup();
  document.body.innerHTML = "";
  vi.useRealTimers();
});

/**
 * Delivers an event and lets the promises and due timers that follow from it run, so the next line
 * sees the settled screen. An event without a listener passes silently.
 */
const tell = (name: string, payload?: unknown) =>
  act(async () => {
    listeners.get(name)?.(payload);
    await vi.advanceTimersByTimeAsync(0);
  });
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));
/**
 * `getByRole` throws unless exactly one button has the name, so a click also checks that it is
 * there.
 */
const click = (label: string) => act(async () => screen.getByRole("button", { name: label }).click());

test("a downloaded update waits until nothing is interrupted, and stays away for a day when skipped", async () => {
  // One running turn holds the prompt back for the ten seconds below; once it ends, the next ten
  // are enough for the prompt to show.
  busy.turns = 1;
  await tell("onDownloaded", { version: "1.1.0" });
  await pass(10_000);
  expect(screen.queryByRole("dialog")).toBeNull();
  busy.turns = 0;
  await pass(10_000);
  screen.getByText("Tolvo 1.1.0 is ready");

  await click("Skip for a day");
  // The skip belongs to one version: 1.1.0 stays quiet when announced again, while 1.1.1 shows
  // without any wait.
  await tell("onDownloaded", { version: "1.1.0" });
  await pass(10_000);
  expect(screen.queryByRole("dialog")).toBeNull();
  await tell("onDownloaded", { version: "1.1.1" });
  screen.getByText("Tolvo 1.1.1 is ready");
  await tell("onWithdrawn", { version: "1.1.1" });
  expect(screen.queryByRole("dialog")).toBeNull();
});

test("an install that the user calls off leaves no card behind", async () => {
  await tell("onDownloaded", { version: "1.1.0" });
  // Set before the click, and for one call only, in place of the promise that doesn't settle.
  quitAndInstall.mockRejectedValueOnce(new Error("Tolvo stays open."));
  await click("Relaunch now");
  expect(quitAndInstall).toHaveBeenCalledWith({ version: "1.1.0" });
  expect(screen.queryByRole("dialog")).toBeNull();
});

test("a change of channel is carried through to its relaunch, whatever the user does", async () => {
  // Another dialog is open throughout, and the cards of a channel change have to appear all the
  // same.
  document.body.insertAdjacentHTML("beforeend", '<div role="dialog"></div>');
  await act(async () => showChannelSwitch({ to: "beta", version: "2.0.0-beta.1", ready: false }));
  screen.getByText("Getting beta 2.0.0-beta.1");
  // A stall changes the text of the card but doesn't end the switch, so the later download still
  // leads to the beta's own wording.
  await tell("onStalled", { reason: "download" });
  screen.getByText(/The download didn’t finish/);
  await tell("onDownloaded", { version: "2.0.0-beta.1" });
  screen.getByText("Beta 2.0.0-beta.1 is ready");
});

test("a check from the menu says what it found, and can be tried again", async () => {
  // A rejected call has to end in the same kind of card as a reported error, with a way to try
  // again.
  checkNow.mockRejectedValueOnce(new Error("no handler"));
  await tell("onOpenCheck");
  screen.getByText("Something went wrong checking for updates.");
  checkNow.mockResolvedValueOnce({ status: "downloaded", version: "1.1.0", message: "Ready." });
  await click("Try again");
  await click("Restart now");
  expect(quitAndInstall).toHaveBeenCalledWith({ version: "1.1.0" });
});

test("a copy that is too old is covered and uploads nothing, until it may be used again", async () => {
  // What both blocked policies share; the action and the rest are added as the download moves on.
  const blocked = { state: "blocked", minVersion: "1.1.0", currentVersion: "1.0.0", downloadedVersion: null };
  await tell("onPolicy", { ...blocked, action: "downloading", message: "Court forms changed." });
  screen.getByText("Court forms changed. Tolvo 1.1.0 or newer is required — this copy is 1.0.0.");
  // An upload is refused with the message alone, without the sentence about versions that the
  // overlay adds.
  expect(uploadRefusal()).toBe("Court forms changed.");
  // While downloading, the one button is the one that quits.
  expect(screen.getAllByRole("button")).toHaveLength(1);

  await tell("onPolicy", { ...blocked, action: "relaunch", downloadedVersion: "1.1.0" });
  await click("Relaunch to update");
  screen.getByText("Installing Tolvo 1.1.0");
  await tell("onInstallStalled", { version: "1.1.0" });
  screen.getByText("Update required");

  // Allowing the copy again unmounts the overlay, which clears the gate. It also leaves the
  // module's status, which outlives a test, at “ok” for those that follow.
  await tell("onPolicy", { state: "ok", action: "relaunch", currentVersion: "1.1.0", downloadedVersion: null });
  expect([screen.queryByRole("alertdialog"), uploadRefusal()]).toEqual([null, null]);
});

// The third column names the row and also picks the expected calls. A null choice with the beta on
// moves the account; a choice that differs from the machine moves the machine; in the other rows
// nothing is called.
test.each([
  [null, true, "opts the account in"],
  [null, false, "nothing"],
  [false, true, "leaves the beta"],
  [true, true, "nothing"],
])("an account's choice %s on a machine with beta %s: %s", async (optedIn, beta, done) => {
  const setChannel = vi.fn(async () => ({ ok: true }));
  const optIn = vi.fn(async () => {});
  // Replaces the whole global with the two methods that `followAccount` calls.
  vi.stubGlobal("api", { updater: { getChannel: async () => ({ beta }), setChannel } });
  await followAccount(optedIn, optIn);
  expect(optIn).toHaveBeenCalledTimes(done === "opts the account in" ? 1 : 0);
  expect(setChannel.mock.calls).toEqual(done === "leaves the beta" ? [[{ beta: false }]] : []);
});

test("only news that can be shown is shown", () => {
  const entry = { id: "a", date: "2026-01-01", tag: "New", title: "A", body: "B" };
  // A bad optional field costs just that field: `area` of 5 is dropped and its entry kept. An
  // unknown tag or a null costs the whole entry, so one of three remains.
  expect(parsePayload({ version: "1.1.0", entries: [{ ...entry, area: 5 }, { ...entry, tag: "Big" }, null] })).toEqual({
    version: "1.1.0",
    entries: [entry],
  });
  // With no entry left to show, the result is undefined and not an empty list.
  expect(parsePayload({ version: "1.1.0", entries: [{}] })).toBeUndefined();
});
