// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { ConvexError } from "convex/values";
import { afterEach, expect, test, vi } from "vitest";
import type { Id } from "../../../backend/_generated/dataModel";
import { PassingNotices } from "../../kit/layers/passing-notices";
import { MatterNotes } from "./matter-notes";

/**
 * Hoisted because vi.mock is moved above the imports and its factory needs this function. It
 * resolves to null unless a test queues something else. The tests do not clear its calls, so the
 * one expecting no call at all belongs first.
 */
const update = vi.hoisted(() => vi.fn(async (_change: object): Promise<unknown> => null));
// The optimistic callback is dropped here, so the stored text changes only when a test renders the
// field again with another one.
vi.mock("convex/react", () => ({ useMutation: () => ({ withOptimisticUpdate: () => update }) }));
afterEach(cleanup);

test("a space left behind keeps no colleague's words out, nor is it saved over them", () => {
  const notes = (stored: string) => (
    <MatterNotes matterId={"matter" as Id<"projects">} id={"link" as Id<"matterParties">} stored={stored} />
  );
  const { rerender, unmount } = render(notes("Key witness"));
  const field = screen.getByRole<HTMLTextAreaElement>("textbox");
  fireEvent.change(field, { target: { value: "Key witness " } });
  // Trimmed, the text equals the stored one, so leaving the field forgets what was typed and the
  // field follows the stored text again.
  fireEvent.blur(field);
  rerender(notes("Key witness, hostile"));
  expect(field.value).toBe("Key witness, hostile");
  // Unmounting also saves what is unsaved, so the check for no calls comes after it and covers
  // both ways of saving.
  unmount();
  expect(update).not.toHaveBeenCalled();
});

test("a note that fails after its field is gone is shown in the notice, and saved from there", async () => {
  const { unmount } = render(
    <MatterNotes matterId={"matter" as Id<"projects">} id={"link" as Id<"matterParties">} stored="Key witness" />,
  );
  fireEvent.change(screen.getByRole("textbox"), { target: { value: "Moved to Ohio" } });
  // Queued before the unmount, because it is the unmount that starts this save; the field was
  // never blurred.
  update.mockRejectedValueOnce(new Error("offline"));
  unmount();
  render(<PassingNotices />);
  expect(await screen.findByText("Notes for this matter “Moved to Ohio” was not saved.")).toBeTruthy();
  await act(async () => void fireEvent.click(screen.getByRole("button", { name: "Try again" })));
  // The failed save did not move the text it was based on, so the retry still names the old note
  // as the one seen.
  const seenTexts = { matterNotes: "Key witness" };
  expect(update).toHaveBeenLastCalledWith({ id: "link", matterNotes: "Moved to Ohio", seenTexts });
});

/**
 * Has the shape of the server's refusal when a colleague has written meanwhile; only the
 * colleague's text differs between tests.
 */
const newer = (text: string) =>
  new ConvexError({ code: "NEWER_TEXT", message: "Ann has changed it.", newer: text, writer: "Ann" });

test("words typed during a save that a colleague's hold up are all put below theirs", async () => {
  render(<MatterNotes matterId={"matter" as Id<"projects">} id={"link" as Id<"matterParties">} stored="Old" />);
  // One refusal for each blur. The second save waits for the first, and as that one stored
  // nothing, it too starts from "Old".
  update.mockRejectedValueOnce(newer("Hers")).mockRejectedValueOnce(newer("Hers"));
  const field = screen.getByRole("textbox");
  await act(async () => {
    for (const value of ["Old\nFirst", "Old\nFirst\nSecond"]) {
      fireEvent.change(field, { target: { value } });
      fireEvent.blur(field);
    }
  });
  await act(async () => void fireEvent.click(screen.getByRole("button", { name: "Add mine below theirs" })));
  const seenTexts = { matterNotes: "Hers" };
  // What was added after "Old" is "First" and "Second", and both lines land below "Hers" after a
  // blank line.
  expect(update).toHaveBeenLastCalledWith({ id: "link", matterNotes: "Hers\n\nFirst\nSecond", seenTexts });
});

test("nothing is told as lost when the field closes while its words are being put below a colleague's", async () => {
  const { unmount } = render(
    <MatterNotes matterId={"matter" as Id<"projects">} id={"link" as Id<"matterParties">} stored="Old" />,
  );
  update.mockRejectedValueOnce(newer("Hers"));
  fireEvent.change(screen.getByRole("textbox"), { target: { value: "Mine" } });
  await act(async () => void fireEvent.blur(screen.getByRole("textbox")));
  // The first answer is for the button's save, which never settles, so the field closes while it
  // is under way. The second is for the save on unmount: it is refused with a text that already
  // holds "Mine", hence no notice.
  update.mockReturnValueOnce(new Promise(() => {})).mockRejectedValueOnce(newer("Hers\n\nMine"));
  fireEvent.click(screen.getByRole("button", { name: "Add mine below theirs" }));
  await act(async () => unmount());
  render(<PassingNotices />);
  expect(screen.queryByText(/was not saved/)).toBeNull();
});
