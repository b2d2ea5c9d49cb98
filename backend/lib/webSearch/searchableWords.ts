/** Which words may go to a public search: some never, and names close to the matter only when somebody has agreed. */
import { sha256 } from "../../../shared/sha256";
import type { Doc } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import { createNameFinder } from "../conflicts/matchNames";
import { linksOfMatter } from "../matters/placesOnMatters";
import { sayIn } from "../ownWords";
import { activeMembers, personName } from "../people";

export type NameHit = { text: string; why: "client" | "firm" | "firm_member" | "matter"; confirmKey: string };
export type Screening = { refused: string } | { needsConfirmation: { reason: string; hits: NameHit[] } } | { ok: true };

const FORBIDDEN: [RegExp, string][] = [
  [/\b\d{3}[- ]\d{2}[- ]\d{4}\b/, "These words hold a Social Security number. It may not leave the firm."],
  [/\b(?:\d[ -]?){13,19}\b/, "These words hold what looks like an account or card number. It may not leave the firm."],
  [
    /\b(?:attorney[- ]client|privileged|work product)\b/i,
    "These words look like privileged text. Ask about public facts only.",
  ],
];

/** Why these words never go to a public search, whoever confirms them. */
export function refusalOf(words: string, { caseNumber }: Partial<Doc<"projects">>): string | undefined {
  const refused = FORBIDDEN.find(([pattern]) => pattern.test(words))?.[1];
  if (refused || !caseNumber || !holdsCaseNumber(words, caseNumber)) return refused;
  return "These words hold this matter's case number. It may not leave the firm.";
}

/** Whether the number stands in the words, however its parts are joined and filled up with zeros. */
function holdsCaseNumber(words: string, caseNumber: string): boolean {
  // Before it may stand "Case No." or the number of a court's division, behind it the judge's initials.
  const number = /\d.*\d/.exec(caseNumber.replace(/\(.*/, "").replace(/^\D*\d:/, ""))?.[0] ?? "";
  if (number.replace(/\D/g, "").length < 4) return false;
  const parts = number.match(/[a-z]+|\d+/gi) ?? [];
  const pattern = parts.map((part) => (/\d/.test(part) ? `0*${part.replace(/^0+/, "")}` : part)).join("[^a-z\\d]*");
  return new RegExp(`(?<![a-z\\d])${pattern}(?![a-z\\d])`, "i").test(words);
}

/**
 * Looks at words before they go to a public search. Some never go; names of people close to the matter go only when
 * somebody has confirmed each of them in these very words.
 */
export async function screenWords(
  ctx: QueryCtx,
  matter: Doc<"projects">,
  words: string,
  confirmKeys: readonly string[] = [],
): Promise<Screening> {
  const refused = refusalOf(words, matter);
  if (refused) return { refused: (await sayIn(ctx, matter.organizationId))(refused) };
  const hits: NameHit[] = [];
  for (const { text, why } of namesIn(words, await closeNames(ctx, matter))) {
    // Whoever lets "Harlow Freight" go out isn't asked about the Harlow in the matter's name as well.
    if (hits.some((hit) => ` ${hit.text} `.toLowerCase().includes(` ${text} `.toLowerCase()))) continue;
    hits.push({ text, why, confirmKey: await keyOf(text, why, words) });
  }
  const open = hits.filter((hit) => !confirmKeys.includes(hit.confirmKey));
  if (open.length === 0) return { ok: true };
  const reason = "These words name somebody close to this matter. Whoever runs the search engine can see them.";
  return { needsConfirmation: { reason, hits } };
}

/**
 * Returns a test for searches that were planned from `words`: they may name nobody close to the matter who isn't named
 * there, because nobody has been asked about them.
 */
export async function staysWithin(ctx: QueryCtx, matter: Doc<"projects">, words: string) {
  const names = await closeNames(ctx, matter);
  const named = new Set(namesIn(words, names).map((found) => found.name));
  return (text: string) => !refusalOf(text, matter) && namesIn(text, names).every((found) => named.has(found.name));
}

type CloseName = { name: Pick<Doc<"parties">, "name" | "aliases" | "legalName">; why: NameHit["why"] };

async function closeNames(ctx: QueryCtx, matter: Doc<"projects">): Promise<CloseName[]> {
  const links = await linksOfMatter(ctx, matter._id);
  const ofParties = await Promise.all(
    links.map(async ({ partyId, role }): Promise<CloseName[]> => {
      const name = await ctx.db.get(partyId);
      return name ? [{ name, why: role === "client" ? "client" : "matter" }] : [];
    }),
  );
  const firm = await ctx.db.get(matter.organizationId);
  const members = await Promise.all(
    (await activeMembers(ctx, matter.organizationId)).map((seat) => ctx.db.get(seat.userId)),
  );
  return [
    ...ofParties.flat().sort((a, b) => Number(b.why === "client") - Number(a.why === "client")),
    ...(firm ? [{ name: firm, why: "firm" as const }] : []),
    ...members.flatMap((user) => (user ? [{ name: { name: personName(user) }, why: "firm_member" as const }] : [])),
    { name: matter, why: "matter" },
  ];
}

/** Who is named in the words, however they are written there, with the words that name them. */
function namesIn(words: string, names: readonly CloseName[]): (CloseName & { text: string })[] {
  const find = createNameFinder(words);
  return names.flatMap((close) => {
    const text = find(close.name);
    return text && text.length > 2 ? [{ ...close, text }] : [];
  });
}

async function keyOf(...parts: string[]): Promise<string> {
  return (await sha256(JSON.stringify(parts))).slice(0, 32);
}
