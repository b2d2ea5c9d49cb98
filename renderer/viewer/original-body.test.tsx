// @vitest-environment happy-dom
import { act, render, screen } from "@testing-library/react";
import { test, vi } from "vitest";
import type { DocumentRecord } from "./document-record";
import { OriginalBody } from "./original-body";

// Every query gets the same single page of text, whatever it asks for, so the message has words to
// show without a backend.
vi.mock("convex/react", async (original) => ({
  ...(await original<object>()),
  useConvex: () => ({}),
  useMutation: () => async () => {},
  useQuery: () => [{ pageNumber: 1, text: "Subject: Roof\n\nIt leaks." }],
}));
vi.mock("./pdf/pdf-render", () => ({ PdfRender: () => "printed pages" }));

test("a copy that gets ready while the message is read waits until the reader goes elsewhere", async () => {
  // Without a rendition status and key `hasPdfCopy` is false, so the message starts out as its own
  // text.
  const received = { _id: "d1", filename: "Roof.eml", fileType: "eml", status: "ready" } as unknown as DocumentRecord;
  const copied: DocumentRecord = { ...received, pdfRenditionStatus: "ready", pdfRenditionKey: "d1.pdf" };
  const { rerender, unmount } = render(<OriginalBody doc={received} />);
  // The place is unchanged, so the copy counts as having come too late and the text stays.
  await act(async () => rerender(<OriginalBody doc={copied} />));
  screen.getByText("It leaks.");
  // The page is part of the place: going to page 2 notes afresh whether a copy is ready, and now
  // one is.
  await act(async () => rerender(<OriginalBody doc={copied} page={2} />));
  await screen.findByText("printed pages");
  unmount();
  // A fresh mount finds the copy ready from the start.
  await act(async () => void render(<OriginalBody doc={copied} />));
  await screen.findByText("printed pages");
});
