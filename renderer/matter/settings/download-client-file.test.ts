/*
 * Pins down the text of whatArchiveLacks for drafts that need saving, drafts with undecided
 * suggestions, and archived documents.
 */
import { expect, test } from "vitest";
import { whatArchiveLacks } from "./download-client-file";

test("the archive names each draft once, with what it needs before it can be handed out whole", () => {
  const draft = (filename: string, isUnsaved: boolean, isUndecided: boolean) => ({
    filename,
    missing: { canSave: isUnsaved, isUnsaved, isUndecided },
  });
  const saved = { filename: "Saved.docx", missing: undefined };
  const lacks = whatArchiveLacks([
    saved,
    draft("Typed.docx", true, false),
    draft("Suggested.docx", false, true),
    draft("Both.docx", true, true),
  ]);
  // Both.docx is unsaved and undecided, yet must stand only in the second sentence: the first ends
  // its list right after Typed.docx.
  expect(lacks).toMatch(/latest edits of “Typed\.docx”\. .*changes suggested in “Suggested\.docx”, “Both\.docx”\. /);
  expect(whatArchiveLacks([saved])).toBeUndefined();
  expect(whatArchiveLacks([saved], 1)).toMatch(/^1 archived document is not in it\./);
});
