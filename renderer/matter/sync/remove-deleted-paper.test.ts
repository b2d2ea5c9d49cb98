/*
 * Deletes five papers, one after the other, through a fake disk that refuses what the real one is
 * expected to refuse. What is left at the end shows which copies were not the firm's own to take.
 */
import { expect, test } from "vitest";
import { removeDeletedPaper } from "./remove-deleted-paper";

test("with a deleted paper goes only its own copy, whatever place its record names", async () => {
  const disk = new Set(["Notice.docx", "Changed.docx"].map((name) => `Generated Documents/${name}`));
  disk.add("sources/Lease.pdf").add("sources/Lease, with my notes.pdf").add("My notes.docx");
  const files = {
    savedCopy: async (_: string, path: string) =>
      path.endsWith("/Notice.docx") ? { hash: "sent", cloudUpdatedAt: 1 } : undefined,
    deleteFile: async (_: string, path: string, hash?: string) => {
      // Without a hash the fake deletes anything, so a call for Changed.docx, which has no saved
      // copy, would be noticed.
      if (!hash || hash === "sent") disk.delete(path);
    },
    removeCopy: async (_: string, path: string, isClaimed: boolean) =>
      !isClaimed && !path.includes("my notes") && disk.delete(path),
  };
  // Goes over a copy of the list, as the set shrinks meanwhile.
  for (const path of Array.from(disk)) await removeDeletedPaper(files, "m1", path);
  expect([...disk]).toEqual(["Generated Documents/Changed.docx", "sources/Lease, with my notes.pdf", "My notes.docx"]);
});
