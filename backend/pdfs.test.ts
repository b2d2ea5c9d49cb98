/*
 * Writes a transcript with the PDF action and reads it back with the pdftotext program, which has
 * to be installed where this runs.
 */
import { execFileSync } from "node:child_process";
import { convexTest } from "convex-test";
import { expect, test } from "vitest";
import { internal } from "./_generated/api";
import schema from "./schema";

const modules = import.meta.glob(["./**/*.ts", "!./**/*.test.ts"]);

test("names from all over Europe and Vietnam stand in a typed PDF as they were said", async () => {
  const lines = ["Łukasz Żółć met Ðorđe Nguyễn.", "Олексій Ґалаґан – “§ 5”", "李 says hello"];
  const paper = await convexTest(schema, modules).action(internal.pdfs.writeLined, {
    title: "Transcript of café.wav",
    pages: [{ lines }, { lines: ["The second page"] }],
  });
  const text = execFileSync("pdftotext", ["-layout", "-", "-"], { input: new Uint8Array(paper), encoding: "utf8" });
  expect(text).toContain("Transcript of café.wav");
  // The third line's first character is in no piece of the font, so a question mark stands for it.
  for (const line of [...lines.slice(0, 2), "? says hello"]) expect(text).toContain(line);
  // pdftotext ends pages with a form feed, so index 1 is the second page.
  expect(text.split("\f")[1]).toContain("The second page");
});
