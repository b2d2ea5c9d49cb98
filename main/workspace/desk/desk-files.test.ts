/*
 * Checks that attachFile, called three times at once with one name, numbers the files instead of
 * overwriting any.
 */
import { mkdtempSync, readdirSync, readFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { attachFile } from "./desk-files";

test("screenshots of one name that are attached at the same moment are all kept", async () => {
  const root = mkdtempSync(join(tmpdir(), "tolvo-desk-"));
  const texts = ["first", "second", "third"];
  const paths = await Promise.all(texts.map((text) => attachFile(root, "image.png", Buffer.from(text))));
  expect(paths.map((path) => readFileSync(join(root, path), "utf8"))).toEqual(texts);
  // Sorted, since the order of the numbers is open; a space sorts before a dot.
  expect(readdirSync(join(root, "sources")).sort()).toEqual(["image (2).png", "image (3).png", "image.png"]);
});
