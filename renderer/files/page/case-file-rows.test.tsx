// @vitest-environment happy-dom
import { cleanup, render, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import type { LiteDoc } from "../../platform/matter/lite-docs";
import { CfFileRow, type RowContext } from "./case-file-rows";

// The texts come back unchanged, so the titles can be compared word for word.
vi.mock("../../platform/firm", () => ({ useSay: () => (text: string) => text }));
// Each case renders a button of the same name; with an earlier one left behind, getByRole would
// find two and throw.
afterEach(cleanup);

/**
 * Only what rendering reads. The handlers are missing, as nothing is pressed.
 */
const context = { selection: { has: () => false }, progress: new Map() } as unknown as RowContext;

test.each([
  [{ status: "error", errorMessage: "It is damaged." }, /^Deed\.pdf\n.*damaged/],
  [{ source: "web_capture" }, /^Deed\.pdf\nA public web page/],
  [{}, /^Deed\.pdf$/],
])("whoever points at the row of a file with %o reads why it is marked", (facts, title) => {
  // The facts come last, so they override the defaults.
  const doc = { _id: "a", filename: "Deed.pdf", fileType: "pdf", status: "ready", createdAt: 0, ...facts };
  render(<CfFileRow doc={doc as unknown as LiteDoc} depth={0} hasTwin={false} context={context} />);
  // Its button lies over the whole row: no other title ever shows.
  expect(screen.getByRole("button", { name: "Deed.pdf" }).title).toMatch(title);
});
