import { v } from "convex/values";
import { internal } from "./_generated/api";
import type { Doc } from "./_generated/dataModel";
import { action, internalMutation, internalQuery } from "./_generated/server";
import { currentUser, forbid } from "./access";
import { askResearch } from "./lib/gateway";
import { readObject, writeObject } from "./lib/storage";
import { maybeNumber, maybeText, texts } from "./schema/fields";

export type OpinionText = {
  caseName: string | null;
  url: string | null;
  clusterId: number | null;
  text: string | null;
  error?: string;
  unresolved?: true;
  pinpointOffset?: number;
};

type Opinion = Pick<Doc<"opinions">, "clusterId" | "caseName" | "url"> & { text: string };

const UNRESOLVED: OpinionText = { caseName: null, url: null, clusterId: null, text: null, unresolved: true };
const CASE_SITE = "https://www.courtlistener.com";
/** Up to here an opinion is given whole; of a longer one its opening and the passages that matter. */
const WHOLE_LENGTH = 30_000;
const OPENING_LENGTH = 8000;
const PASSAGE_LENGTH = 3000;
const MAX_PASSAGES = 5;

export const readOpinion = action({
  args: {
    citation: maybeText,
    clusterId: maybeNumber,
    pinpoint: maybeNumber,
    focus: maybeText,
    reader: v.optional(v.literal(true)),
  },
  handler: async (ctx, { citation, clusterId, pinpoint, focus, reader }): Promise<OpinionText> => {
    const wanted = { clusterId, citation: citation && normalCitation(citation) };
    const cached = await ctx.runQuery(internal.citationsResearch.find, wanted);
    if (cached === "signed out") return forbid("member");
    if (!clusterId && !citation?.trim()) return { ...UNRESOLVED, error: "Name a citation or a cluster id." };

    let opinion: Opinion;
    if (cached) {
      opinion = { ...cached, text: new TextDecoder().decode(await readObject(cached.storageKey)) };
    } else {
      const answer = await askResearch("opinion", clusterId ? { clusterId } : { citation });
      if (!answer.ok) {
        const isMissing = answer.status === 404 || answer.status === 400;
        return isMissing
          ? UNRESOLVED
          : { ...UNRESOLVED, unresolved: undefined, error: "The case-law source can't be reached." };
      }
      const found = parseOpinion(answer.body);
      if (!found) return UNRESOLVED;
      const { text, citations, ...facts } = found;
      if (text === null) {
        const { clusterId: id, caseName = null, url = null } = facts;
        const error = `The case exists${caseName ? ` (${caseName})` : ""}, but the text of its opinion is not on file here. Read it online, and say nothing of what it holds until then.`;
        return { caseName, url, clusterId: id, text: null, error };
      }
      const storageKey = `opinions/${found.clusterId}.txt`;
      await writeObject(storageKey, text, "text/plain; charset=utf-8");
      const kept = { ...facts, storageKey, length: text.length };
      await ctx.runMutation(internal.citationsResearch.keep, { ...kept, citations: citations.map(normalCitation) });
      opinion = { ...facts, text };
    }
    // Some sources part paragraphs by a single line break.
    const text = /\n\s*\n/.test(opinion.text) ? opinion.text : opinion.text.replaceAll("\n", "\n\n");
    const pinpointOffset = pinpoint ? text.search(new RegExp(`\\*${Math.floor(pinpoint)}(?!\\d)`)) : -1;
    return {
      caseName: opinion.caseName ?? null,
      url: opinion.url ?? null,
      clusterId: opinion.clusterId,
      text: reader || text.length <= WHOLE_LENGTH ? text : selectPassages(text, pinpointOffset, focus),
      ...(reader && pinpointOffset >= 0 && { pinpointOffset }),
    };
  },
});

const normalCitation = (citation: string) => citation.toLowerCase().replace(/[\s.]+/g, "");

/** Without a text when the source knows only that the case exists. */
function parseOpinion(
  body: unknown,
): (Omit<Opinion, "text"> & { text: string | null; citations: string[] }) | undefined {
  const answer = body as Record<string, unknown>;
  if (typeof answer?.id !== "number" || !(typeof answer.text === "string" || answer.text === null)) return undefined;
  const path = typeof answer.absolute_url === "string" ? answer.absolute_url : "";
  return {
    clusterId: answer.id,
    text: answer.text,
    citations: Array.isArray(answer.citations) ? answer.citations.map(String) : [],
    ...(typeof answer.case_name === "string" && { caseName: answer.case_name }),
    ...(path && { url: new URL(path, CASE_SITE).href }),
  };
}

/** The opening, the place around the star page, and the paragraphs that speak most of what is asked. */
export function selectPassages(text: string, pinpointOffset: number, focus = ""): string {
  const spans: [number, number][] = [[0, OPENING_LENGTH]];
  if (pinpointOffset >= 0) spans.push([pinpointOffset - PASSAGE_LENGTH, pinpointOffset + PASSAGE_LENGTH]);
  const words = [...new Set(focus.toLowerCase().match(/[a-z]{4,}/g))];
  if (words.length > 0) {
    let start = 0;
    const paragraphs = text.split("\n\n").map((paragraph) => {
      const place = start;
      start += paragraph.length + 2;
      const plain = paragraph.toLowerCase();
      return { place, length: paragraph.length, hits: words.filter((word) => plain.includes(word)).length };
    });
    const best = paragraphs.filter(({ hits }) => hits > 0).sort((a, b) => b.hits - a.hits);
    for (const { place, length } of best.slice(0, MAX_PASSAGES)) {
      spans.push([place, place + Math.min(length, PASSAGE_LENGTH)]);
    }
  }
  const passages: string[] = [];
  let end = 0;
  for (const [from, to] of spans.sort((a, b) => a[0] - b[0])) {
    if (to <= end) continue;
    passages.push((from > end && end > 0 ? "[…]\n\n" : "") + text.slice(Math.max(from, end), to));
    end = to;
  }
  return end < text.length ? `${passages.join("\n\n")}\n\n[…]` : passages.join("\n\n");
}

export const find = internalQuery({
  args: { clusterId: maybeNumber, citation: maybeText },
  handler: async (ctx, { clusterId, citation }): Promise<Doc<"opinions"> | null | "signed out"> => {
    if (!(await currentUser(ctx))) return "signed out";
    if (clusterId !== undefined) {
      return ctx.db
        .query("opinions")
        .withIndex("by_cluster", (q) => q.eq("clusterId", clusterId))
        .first();
    }
    const cite =
      citation &&
      (await ctx.db
        .query("opinionCites")
        .withIndex("by_citation", (q) => q.eq("citation", citation))
        .first());
    return cite ? ctx.db.get(cite.opinionId) : null;
  },
});

export const keep = internalMutation({
  args: {
    clusterId: v.number(),
    citations: texts,
    caseName: maybeText,
    url: maybeText,
    storageKey: v.string(),
    length: v.number(),
  },
  handler: async (ctx, opinion) => {
    const known = await ctx.db
      .query("opinions")
      .withIndex("by_cluster", (q) => q.eq("clusterId", opinion.clusterId))
      .first();
    if (known) return;
    const opinionId = await ctx.db.insert("opinions", opinion);
    for (const citation of opinion.citations) await ctx.db.insert("opinionCites", { citation, opinionId });
  },
});
