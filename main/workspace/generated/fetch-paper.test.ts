import { expect, test } from "vitest";
import { createPaperFetcher } from "./fetch-paper";

test("a colleague's paper comes with what the firm has of it, so that it isn't sent back as a new one", async () => {
  const saved: unknown[] = [];
  let isOpen = false;
  const fetchPaper = createPaperFetcher({
    findPaper: async (_matterId, path) =>
      path.endsWith("A.docx") ? { documentId: "d1", contentUpdatedAt: 7 } : undefined,
    downloadUrl: async (documentId) => `https://storage/${documentId}`,
    firmCopies: {
      pull: async (_matterId, _path, url) => (isOpen ? null : { bytes: 1, hash: `of ${url}` }),
      noteSaved: async (...saving) => void saved.push(saving),
    },
    reportCaught: () => {},
  });
  expect(await fetchPaper("m1", "Generated Documents/B.docx")).toMatchObject({ ok: false });
  // Both calls start before either ends, so they share one fetch: `saved` holds one entry, not
  // two.
  const twice = await Promise.all([1, 2].map(() => fetchPaper("m1", "Generated Documents/A.docx")));
  expect(twice).toEqual([{ ok: true }, { ok: true }]);
  expect(saved).toEqual([["m1", "Generated Documents/A.docx", { hash: "of https://storage/d1", cloudUpdatedAt: 7 }]]);
  // The finished fetch is no longer remembered, so this request pulls again and gets null.
  isOpen = true;
  expect(await fetchPaper("m1", "Generated Documents/A.docx")).toMatchObject({ ok: false });
});
