// @vitest-environment happy-dom
import { act, cleanup, render, renderHook, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import type { Id } from "../../backend/_generated/dataModel";
import { PassingNotices } from "../kit";
import { PlatformProvider, type WorkspacePlatform } from "../platform/platform";
import { useDocumentDownload } from "./use-document-download";

let unsavedEdits = false;
const client = { query: async () => ({ state: "live", canEdit: true, unsavedEdits }) };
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
  for (unsavedEdits of [false, true]) {
    await act(() => result.current.downloadDocument("draft" as Id<"documents">, "Letter.docx"));
    await act(async () => {});
    expect(screen.queryAllByText(/“Letter.docx” was saved without the draft's latest edits/)).toHaveLength(
      unsavedEdits ? 1 : 0,
    );
  }
});
