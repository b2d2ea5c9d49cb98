/** The intake's decisions: which question is open, who may be the client, which names are checked, what is answered. */
import type { FunctionReturnType } from "convex/server";
import type { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { counted } from "../../../shared/text/counted";
import { normalizeName } from "../../../shared/text/similar-names";
import { type NamesProposal, type ReadRole, readRole } from "./read-roles";

export type ReviewHit = FunctionReturnType<typeof backend.conflicts.review>["parties"][number];

export type IntakeStep = "reading" | "who" | "checking" | "match" | "conflicts" | "details" | "recheck" | "review";

/** The first open question decides; live readings can bring an earlier one back. */
export function stepOf(at: {
  hasNames: boolean;
  isSettled: boolean;
  hasClient: boolean;
  isChecked: boolean;
  asksForMatch: boolean;
  isConflictAnswered: boolean;
  hasForm: boolean;
  hasRecheck: boolean;
}): IntakeStep {
  if (!at.hasNames || (!at.hasClient && !at.isSettled)) return "reading";
  if (!at.hasClient) return "who";
  if (!at.isChecked) return "checking";
  if (at.asksForMatch) return "match";
  if (!at.isConflictAnswered) return "conflicts";
  if (!at.hasForm) return "details";
  return at.hasRecheck ? "recheck" : "review";
}

const MAX_OPTIONS = 3;

export type ClientOption = { name: string; role: ReadRole; quote?: string };

/** Who may be the client: only the proven one, or else up to three, the likeliest first. */
export function clientOptions({ client, candidate, parties }: NamesProposal): ClientOption[] {
  if (client) {
    const quote = client.basis?.quote ?? parties.find(({ name }) => name === client.name)?.source.quote;
    return [{ name: client.name, role: "client", quote }];
  }
  const rankOf = ({ name, role }: { name: string; role: string }) =>
    name === candidate?.name ? 0 : readRole(role).rank;
  return parties
    .flatMap((party) => {
      const rank = rankOf(party);
      return rank === undefined ? [] : [{ rank, name: party.name, role: party.role, quote: party.source.quote }];
    })
    .sort((a, b) => a.rank - b.rank)
    .slice(0, MAX_OPTIONS)
    .map(({ rank, ...option }) => option);
}

type ReadParties = NamesProposal["parties"];

const sideOf = (client: string, parties: ReadParties) =>
  parties.find(({ name }) => normalizeName(name) === normalizeName(client))?.side;

/** Who the others are once the client is known: whoever stands across from them in a caption is the other side. */
export function rolesBeside(client: string, parties: ReadParties): ReadParties {
  const own = sideOf(client, parties);
  if (!own) return parties;
  return parties.map((party) => {
    if (!party.side) return party;
    if (party.side !== own) return { ...party, role: "adverse" };
    return party.role === "adverse" ? { ...party, role: "other" } : party;
  });
}

/** The names that go through the conflict check, the client's first. */
export function checkedNames(client: string, parties: ReadParties): string[] {
  const own = sideOf(client, parties);
  const others = rolesBeside(client, parties).filter(
    // A client whom no caption names may stand on either side.
    ({ name, role, side }) => name !== client && (readRole(role).isChecked || (side !== undefined && !own)),
  );
  return [client, ...others.map(({ name }) => name)];
}

/** Vouches for the names that were checked, and for no other side that nobody has named yet. */
export function whatWasChecked(checked: readonly string[], parties: ReadParties): string {
  const said = `Tolvo checked ${joinWords(checked)} against every party in your firm's records.`;
  const isKnown = parties.some(({ name, role }) => role === "adverse" && checked.includes(name));
  return isKnown
    ? said
    : `${said} Tolvo found no other side in the files: it checks them when you add them under People.`;
}

/** Clients on record who may be the one in the papers. */
export const sameClientHits = (hits: readonly ReviewHit[], client: string): ReviewHit[] =>
  hits.filter(
    ({ matchedQueryName, roles, isDeleted }) => matchedQueryName === client && roles.includes("client") && !isDeleted,
  );

/**
 * What needs an answer. That an existing client is the firm's client is none, unless the papers have somebody of a like
 * name on the other side.
 */
export const openHits = (
  hits: readonly ReviewHit[],
  existingPartyId: Id<"parties"> | undefined,
  parties: ReadParties = [],
): ReviewHit[] =>
  hits.flatMap((hit) => {
    const isOpponent = parties.some(({ name, role }) => role === "adverse" && name === hit.matchedQueryName);
    if (hit.matchedPartyId !== existingPartyId || isOpponent) return [hit];
    const roles = hit.roles.filter((role) => role !== "client");
    return roles.length > 0 ? [{ ...hit, roles }] : [];
  });

/** How many names somebody has to answer for: one name may be that of several people on record. */
export const namesIn = (hits: readonly ReviewHit[]): number =>
  new Set(hits.map(({ matchedQueryName }) => matchedQueryName)).size;

/** How the conflict check ended, while the details are read; a match may turn up after it was answered. */
export function checkResult(
  hits: readonly ReviewHit[],
  answered: readonly Id<"parties">[],
  isExisting: boolean,
): string {
  if (hits.length === 0) return `No ${isExisting ? "other " : ""}match in your firm’s book`;
  return hits.every(({ matchedPartyId }) => answered.includes(matchedPartyId))
    ? "Possible match, answered by you"
    : "A new possible match, which you will be asked about";
}

/** One answer to a conflict check, with the parties it was written about. */
export type ConflictNotePage = { note: string; partyIds: readonly Id<"parties">[] };

export const answerPage = (note: string, hits: readonly ReviewHit[]): ConflictNotePage => ({
  note,
  partyIds: hits.map(({ matchedPartyId }) => matchedPartyId),
});

export function conflictAnswer(pages: readonly ConflictNotePage[]) {
  const answered = pages.filter(({ note, partyIds }) => note.trim() !== "" && partyIds.length > 0);
  return {
    resolution: answered.map(({ note }) => note.trim()).join("\n\n") || undefined,
    acknowledged: [...new Set(answered.flatMap(({ partyIds }) => partyIds))],
  };
}

/** How much of the files the names come from, when that is not all of them. */
export function namesReadCoverage(readCount = 0, filesReady = 0, filesNotRead = 0): string | undefined {
  const total = filesReady + filesNotRead;
  const read = Math.min(readCount, filesReady);
  if (total === 0 || (read >= total && filesNotRead === 0)) return undefined;
  return [
    `These names come from the first pages of ${read} of ${counted(total, "file")}.`,
    ...(filesNotRead > 0
      ? [`${counted(filesNotRead, "file")} ${filesNotRead === 1 ? "has" : "have"} no text Tolvo could read yet.`]
      : []),
    "A name in the other files is not checked here. The names on the form are checked again before the matter opens.",
  ].join(" ");
}

const ROLE_ON_RECORD: Readonly<Record<string, string>> = {
  client: "a client",
  opposing_party: "the opposing party",
  opposing_counsel: "opposing counsel",
  co_counsel: "co-counsel",
  witness: "a witness",
  expert: "an expert",
  other: "a named person",
};

/** "a client, co-counsel and a witness" */
export function rolesOnRecord(roles: readonly string[]): string {
  const words = roles.map((role) => ROLE_ON_RECORD[role] ?? role.replaceAll("_", " "));
  return joinWords(words) || "a named person";
}

function joinWords(words: readonly string[]): string {
  const before = words.slice(0, -1).join(", ");
  return [before, words.at(-1) ?? ""].filter(Boolean).join(" and ");
}
