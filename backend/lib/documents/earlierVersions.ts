/**
 * Which file is an earlier version of another: of the same name, apart from the number that computers give copies, in
 * the same folder, and with mostly the same words. The earlier one steps aside.
 */
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";

type Document = Doc<"documents">;

const COPY_NUMBER = / ?\((\d+)\)(?=\.\w+$)/;
/** Files that came together tell by their numbers which is newer, all others by when they came. */
const TOGETHER_MS = 60 * 60_000;
const MAX_STATES = 20;
/** Papers of one kind share about a third of their words, and never half. */
const MOST = 0.5;
const COMPARED_PAGES = 5;
const COMPARED_CHARS = 30_000;

/** Asks about the version before this one, and, where this one is older, about it for the sake of the next. */
export async function noteEarlierVersion(ctx: MutationCtx, document: Document): Promise<void> {
  const { matterId, source, archivedAt } = document;
  if (!matterId || source === "generated" || archivedAt) return;
  const states = [...(await statesOf(ctx, document, matterId)), document].sort(byAge);
  const place = states.indexOf(document);
  for (const [older, newer] of [states.slice(place - 1, place + 1), states.slice(place, place + 2)]) {
    if (!older || !newer || (await isAsked(ctx, older, newer))) continue;
    const share = sharedWords(await wordsOf(ctx, older._id), await wordsOf(ctx, newer._id));
    if (share < MOST) continue;
    const pair = { matterId, documentId: older._id, targetId: newer._id };
    const sureness = { confidence: Math.round(share * 100) / 100, confidenceBand: "medium" as const };
    await ctx.db.insert("duplicateRelationships", { ...pair, type: "version_of", ...sureness });
  }
}

/** Whether somebody is or was asked to put the older aside, or to say how the two belong together. */
async function isAsked(ctx: MutationCtx, older: Document, newer: Document): Promise<boolean> {
  const relationsOf = ({ _id }: Document) =>
    ctx.db.query("duplicateRelationships").withIndex("by_document", (q) => q.eq("documentId", _id));
  if (await relationsOf(older).first()) return true;
  return (await relationsOf(newer).collect()).some(({ targetId }) => targetId === older._id);
}

/** The other files in use of this name in this folder. Those with the very same content are copies, not versions. */
async function statesOf(ctx: MutationCtx, document: Document, matterId: Id<"projects">): Promise<Document[]> {
  const { filename, relativePath = filename } = document;
  const folder = relativePath.slice(0, relativePath.lastIndexOf("/") + 1);
  const plain = filename.replace(COPY_NUMBER, "");
  const stem = plain.replace(/\.\w+$/, "");
  const spans: [from: string, to: string][] = [
    [plain, plain],
    ...[`${stem} (`, `${stem}(`].map((start): [string, string] => [start, `${start}\uffff`]),
  ];
  const found: Document[] = [];
  for (const [from, to] of spans) {
    const named = folder
      ? ctx.db.query("documents").withIndex("by_matter_place", (q) =>
          q
            .eq("matterId", matterId)
            .gte("relativePath", folder + from)
            .lte("relativePath", folder + to),
        )
      : ctx.db
          .query("documents")
          .withIndex("by_matter_filename", (q) => q.eq("matterId", matterId).gte("filename", from).lte("filename", to))
          .filter((q) =>
            q.or(q.eq(q.field("relativePath"), undefined), q.eq(q.field("relativePath"), q.field("filename"))),
          );
    found.push(...(await named.filter((q) => q.eq(q.field("archivedAt"), undefined)).take(MAX_STATES)));
  }
  return found.filter(
    (other) =>
      other._id !== document._id &&
      other.source !== "generated" &&
      other.status === "ready" &&
      other.filename.replace(COPY_NUMBER, "") === plain &&
      (!other.contentHash || other.contentHash !== document.contentHash),
  );
}

const numberOf = ({ filename }: Document) => Number(COPY_NUMBER.exec(filename)?.[1] ?? 0);

function byAge(a: Document, b: Document): number {
  const apart = a._creationTime - b._creationTime;
  return (Math.abs(apart) < TOGETHER_MS && numberOf(a) - numberOf(b)) || apart;
}

async function wordsOf(ctx: MutationCtx, documentId: Id<"documents">): Promise<Set<string>> {
  let text = "";
  let count = 0;
  for await (const page of ctx.db
    .query("documentPages")
    .withIndex("by_document", (q) => q.eq("documentId", documentId))) {
    text += `\n${page.text ?? ""}`;
    count += 1;
    if (count === COMPARED_PAGES || text.length > COMPARED_CHARS) break;
  }
  const words =
    text
      .slice(0, COMPARED_CHARS)
      .toLowerCase()
      .match(/[\p{L}\p{N}]+/gu) ?? [];
  // Every paper has the small words.
  return new Set(words.filter((word) => word.length > 3 || /\d/.test(word)));
}

/** From 0 to 1. */
function sharedWords(a: ReadonlySet<string>, b: ReadonlySet<string>): number {
  if (a.size + b.size === 0) return 0;
  return (2 * [...a].filter((word) => b.has(word)).length) / (a.size + b.size);
}
