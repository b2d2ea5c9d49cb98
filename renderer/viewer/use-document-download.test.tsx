// @vitest-environment happy-dom
import { act, cleanup, render, renderHook, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import type { Id } from "../../backend/_generated/dataModel";
import { PassingNotices } from "../kit";
import { PlatformProvider, type WorkspacePlatform } from "../platform/platform";
import { useDocumentDownload } from "./use-document-download";

let missing = { hasUnsavedEdits: false, hasUndecidedChanges: false };
const client = { query: async () => ({ canEdit: true, ...missing }) };
vi.mock("convex/react", async (original) => ({
  ...(await original<typeof import("convex/react")>()),
  useConvex: () => client,
  useAction: () => async () => ({ downloadUrl: "" }),
}));
vi.mock("./save-document", () => ({ saveDocumentBytes: async () => ({ canceled: false }) }));
afterEach(cleanup);

test("whoever downloads a draft from a list is told when the file lacks its latest edits", async () => {
  render(<PassingNotices />);
  const { result } = renderHook(() => useDocumentDownload(), {
    wrapper: ({ children }) => <PlatformProvider platform={{} as WorkspacePlatform}>{children}</PlatformProvider>,
  });
  const LATEST = "“Letter.docx” was saved without the draft's latest edits. Open the draft,";
  for (const [hasUnsavedEdits, hasUndecidedChanges, told] of [
    [false, false, undefined],
    [true, false, `${LATEST} press “Save Doc” and download it again.`],
    [false, true, `${LATEST} accept or reject the changes suggested there, press “Save Doc” and download it again.`],
  ] as const) {
    missing = { hasUnsavedEdits, hasUndecidedChanges };
    await act(() => result.current.downloadDocument("draft" as Id<"documents">, "Letter.docx"));
    await act(async () => {});
    if (told) expect(screen.getByText(told)).toBeTruthy();
    else expect(screen.queryByText(/latest edits/)).toBeNull();
  }
});
