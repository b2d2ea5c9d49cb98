/** Asks a model whether the cases of a paper support what it cites them for. */
import { v } from "convex/values";
import { findQuote } from "../shared/documents/quote-place";
import { withoutPageMarks } from "../shared/legal/opinion-quotes";
import { internal } from "./_generated/api";
import type { Id } from "./_generated/dataModel";
import { type ActionCtx, internalAction, internalMutation } from "./_generated/server";
import { loadOpinion, placeOfPage, SOURCE_AWAY, selectPassages } from "./citationsResearch";
import { askModel } from "./lib/gateway";
import {
  type CaseUse,
  caseUse,
  endOfCourtsOpinion,
  HOLDINGS_PROMPT,
  type Holding,
  parseHoldings,
  type ReadCase,
} from "./lib/paperChecks/caseSupport";
import { holding } from "./schema/documents";

const CASES_AT_ONCE = 6;
const PASSAGES = { opening: 2000, passage: 2500, count: 12 };
/** "The judgment is therefore affirmed." */
const OUTCOME = /\b(?:so ordered|affirmed|reversed|vacated|remanded|dismissed)\b[^\n]{0,40}$/gim;

const version = { documentId: v.id("documents"), storageKey: v.string() };

/** A model or a source that is away for a while is asked again, and then no more: the next version is read anew. */
const RETRIES_MS = [10 * 60_000, 2 * 60 * 60_000, 12 * 60 * 60_000];

export const check = internalAction({
  args: { ...version, matterId: v.id("projects"), uses: v.array(caseUse), retries: v.optional(v.number()) },
  handler: async (ctx, { matterId, uses, retries = 0, ...paper }): Promise<void> => {
    const add = (holdings: Holding[]): Promise<boolean> =>
      ctx.runMutation(internal.holdings.add, { ...paper, holdings });
    if (retries > 0 && !(await add([]))) return;
    const unread: CaseUse[] = [];
    for (let at = 0; at < uses.length; at += CASES_AT_ONCE) {
      const read = await Promise.all(uses.slice(at, at + CASES_AT_ONCE).map((use) => readCase(ctx, use)));
      const cases = read.filter((each) => each !== undefined && "passages" in each);
      const holdings = await compare(cases, matterId);
      unread.push(
        ...read.flatMap((each) => (each && !holdings.some(({ cite }) => cite === each.use.cite) ? [each.use] : [])),
      );
      if (holdings.length > 0 && !(await add(holdings))) return;
    }
    const wait = RETRIES_MS[retries];
    if (unread.length === 0 || wait === undefined) return;
    const next = { ...paper, matterId, uses: unread, retries: retries + 1 };
    await ctx.scheduler.runAfter(wait, internal.holdings.check, next);
  },
});

type CaseWithPassages = ReadCase & { passages: string };

async function compare(cases: CaseWithPassages[], matterId: Id<"projects">): Promise<Holding[]> {
  if (cases.length === 0) return [];
  const material = cases.map(({ use, passages }, index) => ({
    case: index + 1,
    name: use.caseName ?? use.cite,
    paper: use.words,
    opinion: passages,
  }));
  // Without a model, the rest of the report stands.
  const answer = await askModel({
    role: "quality_check",
    payer: { matterId },
    system: HOLDINGS_PROMPT,
    prompt: JSON.stringify(material),
    maxTokens: 3000,
  }).catch(() => undefined);
  return parseHoldings(answer, cases);
}

/** Without an opinion where its source can't be reached now; nothing where it has none. */
async function readCase(ctx: ActionCtx, use: CaseUse): Promise<CaseWithPassages | { use: CaseUse } | undefined> {
  const { clusterId, cite } = use;
  const source = clusterId === undefined ? { citation: cite } : { clusterId };
  // One opinion that can't be read must not end the check of all others.
  const found = await loadOpinion(ctx, source).catch((error) => void console.warn("[holdings] no opinion:", error));
  const text = found?.text;
  if (text) return { use, opinion: withoutPageMarks(text), passages: withoutPageMarks(passagesFor(use, text)) };
  return !found || found === SOURCE_AWAY ? { use } : undefined;
}

function passagesFor({ words, quotes, nearQuotes, page }: CaseUse, opinion: string): string {
  const quoted = [...quotes, ...nearQuotes].map((quote) => findQuote(opinion, quote)?.start);
  const place = quoted.find((start) => start !== undefined) ?? placeOfPage(opinion, page);
  const courts = opinion.slice(0, endOfCourtsOpinion(opinion));
  const outcome = [...courts.matchAll(OUTCOME)].at(-1);
  const end = outcome ? outcome.index + outcome[0].length : courts.length;
  // A dissent speaks most of what the court did not hold: only whoever cites it is judged by it.
  const isBeyond = place >= end || /\b(?:dissent|concurr)/i.test(words);
  return selectPassages(isBeyond ? opinion : opinion.slice(0, end), [place, end], words, PASSAGES);
}

/** False when a newer version has come, which has a check of its own. */
export const add = internalMutation({
  args: { ...version, holdings: v.array(holding) },
  handler: async (ctx, { documentId, storageKey, holdings }): Promise<boolean> => {
    const document = await ctx.db.get(documentId);
    if (document?.storageKey !== storageKey) return false;
    const report = await ctx.db
      .query("citationReports")
      .withIndex("by_document", (q) => q.eq("documentId", documentId))
      .first();
    if (!report) return false;
    const known = report.holdings ?? [];
    const added = holdings.filter(({ cite }) => !known.some((other) => other.cite === cite));
    if (added.length > 0) await ctx.db.patch(report._id, { holdings: [...known, ...added] });
    return true;
  },
});
