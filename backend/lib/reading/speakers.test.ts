/*
 * Drives findSpeakers with a scripted model over a transcript too long for one window. The answers
 * change from prompt to prompt, which shows what is carried over and merged between windows.
 */
import { expect, test } from "vitest";
import { findSpeakers } from "./speakers";
import { stampedLine } from "./transcripts";

const DEPOSITION = Array.from({ length: 900 }, (_, index) =>
  stampedLine(index * 10, `${index % 2 ? "No" : "Do you recall"}${", and so on".repeat(15)}`),
).join("\n");

test("every line of a long deposition gets its speaker, under one key throughout", async () => {
  const prompts: string[] = [];
  const askModel = async (prompt: string) => {
    prompts.push(prompt);
    // Later prompts repeat numbered lines of the window before; the split leaves those out of the
    // answer.
    const part = prompt.split("This part:").at(-1) ?? "";
    const numbers = [...part.matchAll(/^(\d+)\. /gm)].map(([, line]) => Number(line));
    const lines = (rest: number) => numbers.filter((line) => line % 2 === rest).join(", ");
    // Who asks is named only later.
    const name = prompts.length > 1 ? { name: "Ms. Adler" } : {};
    // The role differs in each answer, yet "examiner 1" must survive: facts already known win, and
    // later answers only fill gaps.
    return JSON.stringify([
      { key: "spk_0", ...name, role: `examiner ${prompts.length}`, lines: lines(1) },
      { key: "spk_1", lines: lines(0) },
    ]);
  };
  const found = await findSpeakers(DEPOSITION, askModel);
  expect(prompts.length).toBeGreaterThan(2);
  expect(Math.max(...prompts.map((prompt) => prompt.length))).toBeLessThan(65_000);
  expect(prompts[2]).toMatch(/^Speakers so far: \[{"key":"spk_0","name":"Ms. Adler","role":"examiner 1"}/);
  expect(found).toEqual({
    speakers: [{ key: "spk_0", name: "Ms. Adler", role: "examiner 1" }, { key: "spk_1" }],
    turns: Array.from({ length: 900 }, (_, index) => `spk_${index % 2}`),
  });
});

test("a proposal that ends halfway is none", async () => {
  // The range claims all 900 lines, but only the first window's are taken, so a second question
  // follows and gets undefined.
  const answers = ['[{"key": "spk_0", "lines": "1-900"}]'];
  expect(await findSpeakers(DEPOSITION, async () => answers.pop())).toEqual({
    reason: "The model stopped answering partway.",
  });
});
