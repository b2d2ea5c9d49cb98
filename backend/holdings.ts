/** Asks a model whether the cases of a paper support what it cites them for. */
import { v } from "convex/values";
import { findQuote } from "../shared/find-quote";
import { internal } from "./_generated/api";
import { type ActionCtx, internalAction, internalMutation } from "./_generated/server";
import { loadOpinion, placeOfPage, selectPassages } from "./citationsResearch";
import { askModel } from "./lib/gateway";
import { type CaseUse, caseUse, HOLDINGS_PROMPT, parseHoldings, type ReadCase } from "./lib/holdings";
import { holding } from "./schema/documents";

const CASES_AT_ONCE = 6;
const PASSAGES = { opening: 1500, passage: 2500, count: 4 };

const version = { documentId: v.id("documents"), storageKey: v.string() };

export const check = internalAction({
  args: { ...version, matterId: v.id("projects"), uses: v.array(caseUse) },
  handler: async (ctx, { matterId, uses, ...paper }): Promise<void> => {
    for (let at = 0; at < uses.length; at += CASES_AT_ONCE) {
      const read = await Promise.all(uses.slice(at, at + CASES_AT_ONCE).map((use) => readCase(ctx, use)));
      const cases = read.filter((each) => each !== undefined);
      if (cases.length === 0) continue;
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
      const holdings = parseHoldings(answer, cases);
      if (holdings.length === 0) continue;
      const isCurrent = await ctx.runMutation(internal.holdings.add, { ...paper, holdings });
      if (!isCurrent) return;
    }
  },
});

async function readCase(ctx: ActionCtx, use: CaseUse): Promise<(ReadCase & { passages: string }) | undefined> {
  const { clusterId, cite } = use;
  const source = clusterId === undefined ? { citation: cite } : { clusterId };
  // One opinion that can't be read must not end the check of all others.
  const found = await loadOpinion(ctx, source).catch((error) => void console.warn("[holdings] no opinion:", error));
  const text = found?.text;
  return text ? { use, opinion: withoutPages(text), passages: withoutPages(passagesFor(use, text)) } : undefined;
}

/** "*560" says where a printed page begins, in the middle of a sentence. */
const withoutPages = (opinion: string) => opinion.replace(/\*\d{1,5}\b ?/g, "");

function passagesFor({ words, quotes, nearQuotes, page }: CaseUse, opinion: string): string {
  const places = [...quotes, ...nearQuotes].map((quote) => findQuote(opinion, quote)?.start);
  const quoted = places.find((place) => place !== undefined);
  return selectPassages(opinion, quoted ?? placeOfPage(opinion, page), words, PASSAGES);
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
    await ctx.db.patch(report._id, { holdings: [...known, ...added] });
    return true;
  },
});
