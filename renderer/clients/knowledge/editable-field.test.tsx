// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { ConvexError } from "convex/values";
import { afterEach, expect, test, vi } from "vitest";
import { PassingNotices } from "../../kit/layers/passing-notices";
import { EditableField } from "./editable-field";

// Each test renders a field of the same kind, so one left mounted would give the next test's label
// and button queries two matches.
afterEach(cleanup);

test("only what was saved counts as saved, and words that fail after their field is gone are told", async () => {
  // Every save hangs until the test settles it by its place in this list, so what the field does
  // during and after each answer can be looked at separately.
  const answers: { resolve: (isSaved: boolean) => void; reject: (error: Error) => void }[] = [];
  const onSave = vi.fn(() => new Promise<boolean>((resolve, reject) => void answers.push({ resolve, reject })));
  const { unmount } = render(
    <>
      <EditableField label="Name" value="Ann Lee" onSave={onSave} />
      <PassingNotices />
    </>,
  );
  // Opens the field, types and presses Enter. It needs the button to be there, so it also proves
  // that the former save closed the field.
  const change = (text: string) => {
    fireEvent.click(screen.getByRole("button", { name: /Edit Name/ }));
    fireEvent.change(screen.getByLabelText("Name"), { target: { value: text } });
    fireEvent.keyDown(screen.getByLabelText("Name"), { key: "Enter" });
  };
  change("Bea Lee");
  // An answer of false closes the field but leaves the count of saves at 0, so nothing flashes.
  // The text stays “Ann Lee” throughout because the value passed in never changes; only the class
  // tells the two outcomes apart.
  await act(async () => answers[0]?.resolve(false));
  expect(screen.getByText("Ann Lee").className).not.toContain("flash");
  change("Cleo Lee");
  await act(async () => answers[1]?.resolve(true));
  expect(screen.getByText("Ann Lee").className).toContain("flash");

  change("Dora Lee");
  // The third save is still under way here, so the cleanup must not send it again. Its later
  // failure is caught in the commit that began it, which finds the field gone and raises a notice
  // instead.
  unmount();
  render(<PassingNotices />);
  await act(async () => answers[2]?.reject(new Error("offline")));
  expect(screen.getByText("Name “Dora Lee” was not saved.")).toBeTruthy();
  fireEvent.click(screen.getByRole("button", { name: "Try again" }));
  expect(onSave).toHaveBeenLastCalledWith("Dora Lee", "Ann Lee");
});

// Each row gives the typed text and the full list of save calls expected. A readable date is saved
// in its stored form, an emptied one as "", and an unfinished one makes no call.
test.each([
  ["2/14/80", [["1980-02-14", "1979-02-14"]]],
  ["", [["", "1979-02-14"]]],
  ["2/14/", []],
])("leaving the screen by a key after typing the date %j saves %j", async (typed, saved) => {
  const onSave = vi.fn(async () => {});
  const { unmount } = render(<EditableField label="Date of birth" kind="date" value="1979-02-14" onSave={onSave} />);
  fireEvent.click(screen.getByRole("button", { name: /Edit Date of birth/ }));
  fireEvent.change(screen.getByLabelText("Date of birth"), { target: { value: typed } });
  // No blur or Enter comes first, so only the cleanup on unmounting can have made the save.
  unmount();
  expect(onSave.mock.calls).toEqual(saved);
});

test("a refused address whose field is gone is told, not dropped in silence", () => {
  const onSave = vi.fn(async () => {});
  const { unmount } = render(<EditableField label="Email" kind="email" value="" onSave={onSave} />);
  fireEvent.click(screen.getByRole("button", { name: /Edit Email/ }));
  fireEvent.change(screen.getByLabelText("Email"), { target: { value: "karen@example" } });
  // The blur refuses the address but keeps the draft, so unmounting checks the same text again and
  // tells the refusal as a notice.
  fireEvent.blur(screen.getByLabelText("Email"));
  unmount();
  render(<PassingNotices />);
  expect(screen.getByText("Email “karen@example” was not saved. That is not an email address.")).toBeTruthy();
  expect(onSave).not.toHaveBeenCalled();
});

const newer = (text: string) =>
  new ConvexError({ code: "NEWER_TEXT", message: "Ann has changed this text.", newer: text, writer: "Ann" });

test("words that a colleague's newer ones hold up stay in the field, and can be put below theirs", async () => {
  const onSave = vi.fn(async (_text: string, _from: string) => {});
  // Only the first save is refused; later ones fall back to the mock's own function, which
  // succeeds.
  onSave.mockRejectedValueOnce(newer("Old\nHers"));
  render(<EditableField label="Notes" multiline value="Old" onSave={onSave} />);
  fireEvent.click(screen.getByRole("button", { name: /Edit Notes/ }));
  fireEvent.change(screen.getByLabelText("Notes"), { target: { value: "Old\nMine" } });
  await act(async () => void fireEvent.blur(screen.getByLabelText("Notes")));
  expect(screen.getByLabelText<HTMLTextAreaElement>("Notes").value).toBe("Old\nMine");
  expect(screen.getByRole("alert").textContent).toContain("Ann has changed this text");
  // A third colleague was faster still.
  onSave.mockRejectedValueOnce(newer("Old\nHers\nHis"));
  await act(async () => void fireEvent.click(screen.getByRole("button", { name: "Add mine below theirs" })));
  // The button's first try is refused with “His” added, so the words are put below that newest
  // text and sent again with it as the starting text. Only “Mine” is added, since “Old” was there
  // when the edit began.
  expect(onSave).toHaveBeenLastCalledWith("Old\nHers\nHis\n\nMine", "Old\nHers\nHis");
  expect(screen.queryByRole("alert")).toBeNull();
});

test("what is typed while held-up words are being saved stays in the field", async () => {
  let finish = () => {};
  // The first call takes the queued refusal, so `finish` is set by the second call, the one that
  // the button makes.
  const onSave = vi.fn(() => new Promise<void>((done) => (finish = done)));
  onSave.mockRejectedValueOnce(newer("Hers"));
  render(<EditableField label="Notes" multiline value="" onSave={onSave} />);
  fireEvent.click(screen.getByRole("button", { name: /Edit Notes/ }));
  const field = screen.getByLabelText<HTMLTextAreaElement>("Notes");
  fireEvent.change(field, { target: { value: "Mine" } });
  await act(async () => void fireEvent.blur(field));
  await act(async () => void fireEvent.click(screen.getByRole("button", { name: "Add mine below theirs" })));
  // The draft no longer equals the “Mine” being saved, so the finished save must not close the
  // field over the longer text.
  fireEvent.change(field, { target: { value: "Mine, and more" } });
  await act(async () => finish());
  expect(screen.getByLabelText<HTMLTextAreaElement>("Notes").value).toBe("Mine, and more");
});
