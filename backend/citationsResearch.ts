/** Reads a court opinion for the assistant: short ones whole, of long ones the opening and the passages that matter. */
import { v } from "convex/values";
import { SAY } from "../shared/edition-words";
import { normalCitation } from "../shared/legal/citations/normal-citation";
import { CASE_LAW_SITE } from "../shared/legal/verifier/cases/case-resolver-answer";
import { internal } from "./_generated/api";
import type { Doc } from "./_generated/dataModel";
import { type ActionCtx, action, internalMutation, internalQuery } from "./_generated/server";
import { currentUser, forbid } from "./access";
import { readObject, writeObject } from "./lib/documents/objectStorage";
import { askResearch } from "./lib/gateway";
import { maybeNumber, maybeText } from "./schema/fields";
import { keptOpinion } from "./schema/research";

/**
 * With a null text, either `unresolved` says that nothing was found or `error` says why there is
 * nothing to read. `pinpointOffset` is an index into `text`.
 */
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
/** Worth another try later. */
export const SOURCE_AWAY: OpinionText = {
  ...UNRESOLVED,
  unresolved: undefined,
  error: "The case-law source can't be reached.",
};
/** Up to here an opinion is given whole; of a longer one its opening and the passages that matter. */
const WHOLE_LENGTH = 30_000;
/**
 * Lengths in characters. `passage` reaches to both sides of a page, so up to 6000 around it, but
 * caps a paragraph at 3000 from its start. `count` limits the paragraphs alone.
 */
const PASSAGES = { opening: 8000, passage: 3000, count: 5 };

export const readOpinion = action({
  args: {
    citation: maybeText,
    clusterId: maybeNumber,
    pinpoint: maybeNumber,
    focus: maybeText,
    reader: v.optional(v.literal(true)),
  },
  handler: async (ctx, { citation, clusterId, pinpoint, focus, reader }): Promise<OpinionText> => {
    // An action has no database of its own, so membership is asked through an internal query,
    // before storage or the source is touched.
    if (!(await ctx.runQuery(internal.citationsResearch.isMember, {}))) return forbid("member", SAY.firm);
    if (!clusterId && !citation?.trim()) return { ...UNRESOLVED, error: "Name a citation or a cluster id." };
    const opinion = await loadOpinion(ctx, { clusterId, citation });
    const { text } = opinion;
    if (text === null) return opinion;
    // Measured in the text as `loadOpinion` returns it, with its paragraphs already parted. An
    // offset taken before that would fall short by one for each line break doubled.
    const pinpointOffset = placeOfPage(text, pinpoint);
    // A reader gets the whole text at whatever length, so the offset holds there. In selected
    // passages it would point elsewhere, and it is left out, as it is when the page was not found.
    return {
      ...opinion,
      text: reader || text.length <= WHOLE_LENGTH ? text : selectPassages(text, [pinpointOffset], focus),
      ...(reader && pinpointOffset >= 0 && { pinpointOffset }),
    };
  },
});

/** The whole opinion, kept here once a source has served it; without a text, why there is none. */
export async function loadOpinion(
  ctx: ActionCtx,
  { clusterId, citation }: { clusterId?: number | undefined; citation?: string | undefined },
): Promise<OpinionText> {
  // `keep` files citations in this normal form, so the lookup must use it too. The source is asked
  // with the citation as it was given.
  const wanted = { clusterId, citation: citation && normalCitation(citation) };
  const cached: Doc<"opinions"> | null = await ctx.runQuery(internal.citationsResearch.find, wanted);
  if (cached) return toOpinionText(cached, new TextDecoder().decode(await readObject(cached.storageKey)));
  const answer = await askResearch("opinion", clusterId ? { clusterId } : { citation });
  if (!answer.ok) {
    // These two answers count as the source not having the case. Other failures say nothing about
    // the case, so they are reported as worth another try.
    const isMissing = answer.status === 404 || answer.status === 400;
    return isMissing ? UNRESOLVED : SOURCE_AWAY;
  }
  const found = parseOpinion(answer.body);
  if (!found) return UNRESOLVED;
  const { text, citations, ...facts } = found;
  // Nothing is kept for a case without a text, so the next request asks the source again and can
  // find the text once it is there.
  if (text === null) {
    const { clusterId: id, caseName = null, url = null } = facts;
    const error = `The case exists${caseName ? ` (${caseName})` : ""}, but the text of its opinion is not on file here. Read it online, and say nothing of what it holds until then.`;
    return { caseName, url, clusterId: id, text: null, error };
  }
  const storageKey = `opinions/${found.clusterId}.txt`;
  // The text goes to storage before the row is written: a row found by `find` is read from storage
  // at once, and must not point to a text that isn't there yet. The key comes from the cluster id,
  // so a repeated fetch writes to the same place.
  await writeObject(storageKey, text, "text/plain; charset=utf-8");
  const kept = { ...facts, storageKey, length: text.length };
  await ctx.runMutation(internal.citationsResearch.keep, { ...kept, citations: citations.map(normalCitation) });
  return toOpinionText(facts, text);
}

/**
 * Storage keeps the text as served, and this parting happens on each read. "A\nB" becomes
 * "A\n\nB", while a text with even one blank line stays as it is. `selectPassages` relies on it,
 * as it splits at double breaks.
 */
function toOpinionText({ clusterId, caseName, url }: Omit<Opinion, "text">, text: string): OpinionText {
  // Some sources part paragraphs by a single line break.
  const parted = /\n\s*\n/.test(text) ? text : text.replaceAll("\n", "\n\n");
  return { caseName: caseName ?? null, url: url ?? null, clusterId, text: parted };
}

/** Where a page of the reporter begins, else -1. */
export const placeOfPage = (text: string, page: number | undefined): number =>
  page ? text.search(new RegExp(`\\*${Math.floor(page)}(?!\\d)`)) : -1;

/** Without a text when the source knows only that the case exists. */
function parseOpinion(
  body: unknown,
): (Omit<Opinion, "text"> & { text: string | null; citations: string[] }) | undefined {
  // The cast checks nothing, so each field is tested before use. Without a numeric id, or with a
  // text that is neither a string nor null, the answer counts as no opinion at all.
  const answer = body as Record<string, unknown>;
  if (typeof answer?.id !== "number" || !(typeof answer.text === "string" || answer.text === null)) return undefined;
  const path = typeof answer.absolute_url === "string" ? answer.absolute_url : "";
  return {
    clusterId: answer.id,
    text: answer.text,
    citations: Array.isArray(answer.citations) ? answer.citations.map(String) : [],
    ...(typeof answer.case_name === "string" && { caseName: answer.case_name }),
    ...(path && { url: new URL(path, CASE_LAW_SITE).href }),
  };
}

/** The opening, what stands around these places, and the paragraphs that speak most of what is asked. */
export function selectPassages(text: string, places: readonly number[], focus = "", lengths = PASSAGES): string {
  const { opening, passage, count } = lengths;
  const spans: [number, number][] = [[0, opening]];
  // A place near the beginning gives a negative start, which the `Math.max` below brings back to
  // 0. Places of -1, for a page not found, are passed over.
  for (const place of places) if (place >= 0) spans.push([place - passage, place + passage]);
  // Only runs of four or more letters count, each once: "the duty of care" gives "duty" and
  // "care". With no such word the paragraphs are not searched.
  const words = [...new Set(focus.toLowerCase().match(/[a-z]{4,}/g))];
  if (words.length > 0) {
    let start = 0;
    const paragraphs = text.split("\n\n").map((paragraph) => {
      const place = start;
      // The 2 stands for the double break that `split` took away, which keeps `place` an index
      // into the whole text: paragraphs of 10 and 20 characters begin at 0 and 12, and the next at
      // 34.
      start += paragraph.length + 2;
      const plain = paragraph.toLowerCase();
      return { place, length: paragraph.length, hits: words.filter((word) => plain.includes(word)).length };
    });
    // Hits are distinct words found, not how often they occur. The sort is stable, so among equals
    // the earlier paragraph wins.
    const best = paragraphs.filter(({ hits }) => hits > 0).sort((a, b) => b.hits - a.hits);
    for (const { place, length } of best.slice(0, count)) {
      spans.push([place, place + Math.min(length, passage)]);
    }
  }
  const passages: string[] = [];
  let end = 0;
  // In order of their start, with `end` marking how far the text is already given, so nothing
  // appears twice. After an opening of 0 to 8000, a span from 7000 to 13000 adds only 8000 to
  // 13000 and no mark, while one starting at 20000 gets the mark of a gap.
  for (const [from, to] of spans.sort((a, b) => a[0] - b[0])) {
    if (to <= end) continue;
    passages.push((from > end && end > 0 ? "[…]\n\n" : "") + text.slice(Math.max(from, end), to));
    end = to;
  }
  return end < text.length ? `${passages.join("\n\n")}\n\n[…]` : passages.join("\n\n");
}

export const isMember = internalQuery({
  args: {},
  handler: async (ctx): Promise<boolean> => (await currentUser(ctx)) !== null,
});

/**
 * A cluster id decides alone: if no opinion has it, the citation is not tried.
 */
export const find = internalQuery({
  args: { clusterId: maybeNumber, citation: maybeText },
  handler: async (ctx, { clusterId, citation }): Promise<Doc<"opinions"> | null> => {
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
  args: keptOpinion,
  handler: async (ctx, opinion) => {
    const known = await ctx.db
      .query("opinions")
      .withIndex("by_cluster", (q) => q.eq("clusterId", opinion.clusterId))
      .first();
    // Two requests can both miss the cache and fetch the same opinion. The first to arrive here is
    // kept, with its citations, and the second changes nothing.
    if (known) return;
    const opinionId = await ctx.db.insert("opinions", opinion);
    // An index matches an array as a whole, not an item in it, so each citation gets a row of its
    // own for `find` to look up.
    for (const citation of opinion.citations) await ctx.db.insert("opinionCites", { citation, opinionId });
  },
});
