/**
 * What a new client's papers say of themselves, by rules that hold: captions, signatures, letterheads, labelled lines.
 * Whatever they leave open stays open. A guess would put an opponent's telephone on the client's record.
 */
import { createConflictMatcher } from "../conflicts/matchNames";
import { SCORE } from "../conflicts/scores";
import { captionOf, OURS } from "./caption";
import { readLabels } from "./labels";
import { LAW_FIRM, letterOf, namesFirm, readLetter } from "./letter";
import {
  type Mention,
  type NamesProposal,
  type Note,
  type ReadPage,
  type ReadRole,
  type Side,
  sourceOf,
} from "./mentions";
import { findShorterNames, inUsualLetters, nameKey, toName } from "./writtenNames";

/**
 * Who the papers name. `own` are the firm and its people, who are never parties of their own intake. Once somebody has
 * said who the client is, a caption tells the other side from the client's place in it.
 */
export function readNames(
  pages: readonly ReadPage[],
  firmName: string,
  own: readonly string[] = [],
  chosenClient?: string,
): NamesProposal {
  const papers = pages.map((page) => readPaper(page, firmName, own));
  const sides = new Set(papers.flatMap(({ ourSide }) => ourSide ?? []));
  const ours = new Set([firmName, ...own].map(nameKey));
  const people = new Map<string, Mention>();
  const all = papers.flatMap(({ mentions }) => mentions);
  const shorter = findShorterNames(all);
  for (const mention of all) {
    const written = nameKey(mention.name);
    const key = shorter.get(written) ?? written;
    if (key.length < 3 || ours.has(written)) continue;
    const known = people.get(key);
    const isWeightier = mention.isProven && !known?.isProven;
    people.set(key, {
      ...known,
      ...mention,
      name: known && nameKey(known.name) === key ? known.name : mention.name,
      source: known && !isWeightier ? known.source : mention.source,
      side: known?.side ?? mention.side,
      role: known?.role && known.role !== "other" ? known.role : (mention.role ?? known?.role),
      isProven: known?.isProven || mention.isProven,
      isSubject: known?.isSubject || mention.isSubject,
    });
  }
  const found = [...people.values()];
  // Whoever is the firm's client on one side of a caption makes it the firm's side.
  if (sides.size === 0) for (const { isProven, side } of found) if (isProven && side) sides.add(side);
  const ourSide = sideOf(chosenClient, found) ?? (sides.size === 1 ? [...sides][0] : undefined);
  const signedFor = papers.some((paper) => paper.ourSide !== undefined);
  const texts = pages.map(({ text }) => text);
  const parties = found.map((mention) => ({
    name: inUsualLetters(mention.name, texts),
    role: roleOf(mention, ourSide, signedFor),
    source: mention.source,
    ...(mention.side && { side: mention.side }),
  }));
  const person = (party: (typeof parties)[number]) => ({ name: party.name, basis: party.source });
  const [client, ...moreClients] = parties.filter(({ role }) => role === "client");
  if (client && moreClients.length === 0) return { client: person(client), parties };
  const [subject, ...moreSubjects] = parties.filter((_, at) => found[at]?.isSubject);
  return { ...(!client && subject && moreSubjects.length === 0 && { candidate: person(subject) }), parties };
}

/** On which side of a caption somebody stands, also when the caption writes the name in another way. */
export function sideOf(name: string | undefined, parties: readonly { name: string; side?: Side }[]): Side | undefined {
  if (!name) return undefined;
  const match = createConflictMatcher(name);
  const placed = parties.flatMap((party) =>
    party.side ? [{ side: party.side, score: match(party)?.score ?? 0 }] : [],
  );
  const best = Math.max(...placed.map(({ score }) => score), 0);
  const sides = new Set(placed.flatMap(({ side, score }) => (best > SCORE.family && score === best ? [side] : [])));
  return sides.size === 1 ? [...sides][0] : undefined;
}

function roleOf({ side, role, isProven }: Mention, ourSide: Side | undefined, signedFor: boolean): ReadRole {
  if (side && ourSide && side !== ourSide) return isProven ? "other" : "adverse"; // the papers contradict each other
  if (isProven || (side && side === ourSide && signedFor)) return "client";
  return role ?? "other";
}

const INSURER =
  /(?:\p{Lu}[\p{L}&'’-]+ ){1,4}(?:Insurance|Indemnity|Assurance|Casualty) (?:Company|Co\.|Corporation|Group|Exchange)/gu;

function readPaper(page: ReadPage, firmName: string, own: readonly string[]) {
  const lines = page.text.split("\n").map((line) => line.replace(/\t/g, "    ").trimEnd());
  const mentions: Mention[] = [];
  const note = (text: string, quote: string, facts: Omit<Mention, "name" | "source">) => {
    const name = toName(text);
    if (name) mentions.push({ name, source: sourceOf(page, quote), ...facts });
  };
  for (const { name, side, quote } of captionOf(lines)) note(name, quote, { side });
  const letter = letterOf(lines, firmName, own);
  readLabels(lines, letter, note);
  for (const [name] of page.text.matchAll(INSURER)) note(name, name, { role: "insurer" });
  readLetter(page.text, lines, letter, note);
  readSignatures(lines, firmName, note);
  return { mentions, ourSide: sideOfFirm(lines, firmName) };
}

const COUNSEL =
  /\b(?:attorneys?|counsel|solicitors?) for (?:the )?(plaintiff|petitioner|claimant|defendant|respondent)s?\b/i;

/** For which side a signature block with the firm's name in it speaks. Two blocks side by side say nothing. */
function sideOfFirm(lines: readonly string[], firmName: string): Side | undefined {
  const sides = blocksOf(lines, COUNSEL).flatMap(({ block, side }) => {
    const isOurs = namesFirm(block.join(" "), firmName);
    const isSingle = block.filter((line) => COUNSEL.test(line)).length === 1;
    return isOurs && isSingle ? [side] : [];
  });
  return new Set(sides).size === 1 ? sides[0] : undefined;
}

/** "M. K. Sorensen, J." and "Ann Lee, U.S.D.J." sign orders, which speak of counsel for either side. */
const JUDGE = /,\s*(?:U\.?\s?S\.?\s?[DM]\.?\s?)?(?:[CPA]\.?\s?)?J\.?\s*$|\b(?:judge|justice|magistrate)\b/i;

/** Lawyers of other firms, who sign for a side. */
function readSignatures(lines: readonly string[], firmName: string, note: Note): void {
  for (const { block } of blocksOf(lines, COUNSEL)) {
    if (namesFirm(block.join(" "), firmName)) continue;
    const signed = block.map((line) => /^\s*\/s\/\s*(.+)$/.exec(line)?.[1]).find(Boolean);
    const firm = block.find((line) => LAW_FIRM.test(line));
    for (const name of [signed, firm])
      if (name && !JUDGE.test(name)) note(name, block.join(" "), { role: "opposing_counsel" });
  }
}

const SIGNATURE_LINES = 8;

/** The lines around a match that hang together with it. */
function blocksOf(lines: readonly string[], pattern: RegExp): { block: string[]; side: Side }[] {
  return lines.flatMap((line, at) => {
    const match = pattern.exec(line);
    if (!match) return [];
    let start = at;
    while (start > 0 && at - start < SIGNATURE_LINES && lines[start - 1]?.trim()) start--;
    let end = at + 1;
    while (end < lines.length && end - at < SIGNATURE_LINES && lines[end]?.trim()) end++;
    const side: Side = OURS.test(match[0]) ? "plaintiff" : "defendant";
    return [{ block: lines.slice(start, end), side }];
  });
}
