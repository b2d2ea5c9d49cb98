import type { ConvexHttpClient } from "convex/browser";
import { expect, test } from "vitest";
import { readHistory } from "./earlier-messages";

test("the assistant remembers a long chat as far back as its window reaches", async () => {
  const said = Array.from({ length: 10 }, (_, i) => `${i}`.repeat(400));
  const rows = said.map((content, i) => ({ role: i % 2 ? "assistant" : "user", status: "complete", content }));
  /** Pages of two, the newest first. */
  const query = async (_name: unknown, { paginationOpts }: { paginationOpts: { cursor: string | null } }) => {
    const end = Number(paginationOpts.cursor ?? rows.length);
    return { page: rows.slice(end - 2, end).reverse(), isDone: end === 2, continueCursor: String(end - 2) };
  };
  const client = { query } as unknown as Pick<ConvexHttpClient, "query">;
  const remembered = async (contextTokens: number) =>
    (await readHistory(client, { chatId: "c", message: "Next", contextTokens })).map(({ content }) => content);
  expect(await remembered(100_000)).toEqual(said);
  expect(await remembered(300)).toEqual(said.slice(-4));
});
