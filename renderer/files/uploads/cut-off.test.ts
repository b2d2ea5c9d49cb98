/*
 * Plays three windows that run one after another on the same storage. The first notes files as on
 * their way, the second finds some of them missing and sends one again, and the third inherits
 * what is left. The steps build on each other, so their order matters.
 */
import { beforeEach, expect, test } from "vitest";
import type { Id } from "../../../backend/_generated/dataModel";
import { createUploadMemory } from "./cut-off";
import { missingLine } from "./cut-off-notice";
import type { UploadRow } from "./queue";

const matterId = "matter" as Id<"projects">;
/**
 * Stands in for the browser's storage and outlives each memory, as the real one outlives a window.
 */
const kept = new Map<string, string>();
const storage = () =>
  ({
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, value: string) => void kept.set(key, value),
    removeItem: (key: string) => void kept.delete(key),
  }) as unknown as Storage;
/**
 * Every file has the same size, so those without a hash are told apart by name alone.
 */
const file = (filename: string, contentHash?: string) => ({ filename, contentHash, sizeBytes: 4 }) as UploadRow;
beforeEach(() => kept.clear());

test("the next window knows which files of which folder never arrived, until they are sent again", () => {
  const first = createUploadMemory(storage, "first");
  const rows = [
    file("Papers/a/1.pdf", "aaa"),
    file("Papers/2.pdf", "bbb"),
    file("Papers/film.mov"),
    file("x.pdf", "ccc"),
  ];
  first.remember(matterId, rows);
  expect(first.cutOff(matterId, [])).toEqual([]); // They are still on their way.

  const second = createUploadMemory(storage, "second");
  // The film had no hash when it was noted but has one on arrival, so it must be recognised by its
  // size and its name without the folder.
  const arrived = [file("1.pdf", "aaa"), file("film.mov", "known only to the server")];
  const missing = second.cutOff(matterId, arrived);
  expect(missing).toEqual([
    { folder: "Papers", count: 1 },
    { folder: "", count: 1 },
  ]);
  expect(missingLine(missing)).toBe("1 file of the folder “Papers” and 1 other file are missing.");
  // A document that is deleted later had arrived.
  second.settle(matterId, arrived);
  // Even with no documents left the answer is unchanged: the two that arrived were struck out for
  // good.
  expect(second.cutOff(matterId, [])).toEqual(missing);

  // Being sent again moves the file from lost to on its way, so this window stops missing it.
  second.remember(matterId, [file("Papers/2.pdf", "bbb")]);
  expect(second.cutOff(matterId, arrived)).toEqual([{ folder: "", count: 1 }]);
  const third = createUploadMemory(storage, "third");
  // The file sent again never arrived before the second window ended, so it counts as lost once
  // more, beside x.pdf.
  expect(third.cutOff(matterId, arrived)).toHaveLength(2);
  third.forget(matterId);
  // With nothing left to remember, the entry itself is removed from storage.
  expect([third.cutOff(matterId, []), kept.size]).toEqual([[], 0]);
});
