// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import type { Id } from "../../../backend/_generated/dataModel";
import { PassingNotices } from "../../kit/passing-notices";
import { MatterNotes } from "./matter-notes";

const update = vi.hoisted(() => vi.fn(async () => null));
vi.mock("convex/react", () => ({ useMutation: () => ({ withOptimisticUpdate: () => update }) }));
afterEach(cleanup);

test("a space left behind keeps no colleague's words out, nor is it saved over them", () => {
  const notes = (stored: string) => (
    <MatterNotes matterId={"matter" as Id<"projects">} id={"link" as Id<"matterParties">} stored={stored} />
  );
  const { rerender, unmount } = render(notes("Key witness"));
  const field = screen.getByRole<HTMLTextAreaElement>("textbox");
  fireEvent.change(field, { target: { value: "Key witness " } });
  fireEvent.blur(field);
  rerender(notes("Key witness, hostile"));
  expect(field.value).toBe("Key witness, hostile");
  unmount();
  expect(update).not.toHaveBeenCalled();
});

test("a note that fails after its field is gone is shown in the notice, and saved from there", async () => {
  const { unmount } = render(
    <MatterNotes matterId={"matter" as Id<"projects">} id={"link" as Id<"matterParties">} stored="Key witness" />,
  );
  fireEvent.change(screen.getByRole("textbox"), { target: { value: "Moved to Ohio" } });
  update.mockRejectedValueOnce(new Error("offline"));
  unmount();
  render(<PassingNotices />);
  expect(await screen.findByText("Notes for this matter “Moved to Ohio” was not saved.")).toBeTruthy();
  await act(async () => void fireEvent.click(screen.getByRole("button", { name: "Try again" })));
  const seenTexts = { matterNotes: "Key witness" };
  expect(update).toHaveBeenLastCalledWith({ id: "link", matterNotes: "Moved to Ohio", seenTexts });
});
