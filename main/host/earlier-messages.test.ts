import type { ConvexHttpClient } from "convex/browser";
import { expect, test } from "vitest";
import { questionBefore, readHistory, toHistory } from "./earlier-messages";

test("the assistant remembers a long chat as far back as its window reaches", async () => {
  const said = Array.from({ length: 10 }, (_, i) => `${i}`.repeat(400));
  const rows = said.map((content, i) => ({ role: i % 2 ? "assistant" : "user", status: "complete", content }));
  /** Pages of two, the newest first. */
  const query = async (_name: unknown, { paginationOpts }: { paginationOpts?: { cursor: string | null } }) => {
    if (!paginationOpts) return { _id: "me" };
    const end = Number(paginationOpts.cursor ?? rows.length);
    return { page: rows.slice(end - 2, end).reverse(), isDone: end === 2, continueCursor: String(end - 2) };
  };
  const client = { query } as unknown as Pick<ConvexHttpClient, "query">;
  const remembered = async (contextTokens: number) =>
    (await readHistory(client, { chatId: "c", message: "Next", contextTokens })).map(({ content }) => content);
  expect(await remembered(100_000)).toEqual(said);
  expect(await remembered(300)).toEqual(said.slice(-4));

  // What a teammate has asked there is not the user's word.
  Object.assign(rows[0] ?? {}, { authorUserId: "other", authorName: "Priya" });
  Object.assign(rows[2] ?? {}, { authorUserId: "me", authorName: "Daniel" });
  expect((await remembered(100_000)).slice(0, 3)).toEqual([
    `Priya (a teammate on this matter): ${said[0]}`,
    ...said.slice(1, 3),
  ]);
});

test("the assistant remembers what the user answered on a question card, which is no question of theirs", async () => {
  const answers = [{ question: "Who signs?", answer: "Me, Daniel Okafor" }];
  const content = [
    { type: "text", text: "I read the record." },
    { type: "tool_call", id: "1", toolName: "askUser", status: "done", label: "", answers },
    { type: "text", text: "The motion is ready." },
  ];
  const rows = [
    { role: "user", status: "complete", content: "Draft a motion" },
    { role: "assistant", status: "complete", content },
  ] as unknown as Parameters<typeof toHistory>[0];
  expect(toHistory(rows, "Next").map(({ role, content }) => `${role}: ${content}`)).toEqual([
    "user: Draft a motion",
    "assistant: I read the record.",
    "user: My answers on your question card:\n- Who signs? Me, Daniel Okafor",
    "assistant: The motion is ready.",
  ]);
  const client = { query: async () => rows } as unknown as Pick<ConvexHttpClient, "query">;
  expect(await questionBefore(client, "c", "Next")).toBe("Draft a motion");
});
