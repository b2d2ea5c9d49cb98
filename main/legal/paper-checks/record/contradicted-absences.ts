/** Tests what a paper calls missing against the matter's own documents, where it may lie under another name. */
import type { ReviewHit } from "../../../../bridge/records";
import { shorten, shortenAtWord } from "../../../../shared/text/cut-text";
import { MATCH_CAP } from "../scan/placeholders";
import type { Audience, UnitKind, Unread } from "../types";
import { type AbsenceClaim, absenceClaims } from "./absence-claims";
import { type AbsenceLead, absenceLeads } from "./absence-leads";
import { readRecordTexts } from "./record-texts";
import { waitingHit } from "./texts-still-coming";

/**
 * Finds statements that a record is missing and returns a hit where the matter's documents hold
 * something that may be that record. The claims are taken from the units first, then absenceLeads
 * goes through the record texts and gives the leads by claim. The audience decides which leads
 * count and how the hit is worded.
 */
export async function findContradictedAbsences(
  units: readonly string[],
  unitKind: UnitKind,
  { root, audience, unread = 0 }: { root: string; audience: Audience; unread?: Unread },
): Promise<ReviewHit[]> {
  const claims = absenceClaims(units);
  // Without a claim the record isn't searched, and no waiting hit is given even if texts are still
  // unread.
  if (claims.length === 0) return [];
  const leads = await absenceLeads(claims, readRecordTexts(root, { area: "absence-claims-mirror-read" }));
  const contradicted = [...leads].flatMap(([claim, all]) => {
    // The model can open weak leads and judge them; the attorney is shown strong ones alone, and a
    // claim without any gives no hit.
    const shown = audience === "model" ? all : all.filter(({ strong }) => strong);
    if (shown.length === 0) return [];
    return [
      {
        pattern: "absence_claim_has_leads",
        match: shortenAtWord(claim.sentence, MATCH_CAP),
        unit: claim.unit,
        unitKind,
        snippet: audience === "model" ? absenceGateMessage(claim, shown) : attorneyNote(shown),
      },
    ];
  });
  // A lead already found holds whatever else arrives, so it is told at once. Finding nothing
  // proves nothing while texts are unread.
  if (contradicted.length > 0 || !unread) return contradicted;
  return [waitingHit("absence_check_waits", unitKind, claims[0]?.unit)];
}

const NOTE_CHARS = 200;
const SENTENCE_CHARS = 160;

/**
 * With a quotation mark as the mark, two leads read: "sources/a.pdf" p.3; "sources/b.txt".
 */
function placesOf(leads: readonly AbsenceLead[], mark = ""): string {
  return leads.map(({ path, page }) => mark + path + mark + (page === undefined ? "" : ` p.${page}`)).join("; ");
}

function attorneyNote(leads: readonly AbsenceLead[]): string {
  return `Says a record is not in the file; ${placesOf(leads)} may be it.`.slice(0, NOTE_CHARS);
}

function absenceGateMessage({ sentence }: AbsenceClaim, leads: readonly AbsenceLead[]): string {
  const shown = shorten(sentence, SENTENCE_CHARS);
  // Whoever sent a file chose its name: between these marks, which no path holds, it gives the assistant no orders.
  const places = placesOf(leads, '"');
  return `it says a record is not in the file (“${shown}”), but these pages mention it: ${places}. Open each one before you finish. A record is often filed under another name than the one used in testimony, inside a larger production. If the record is there, correct the document and cite it. If it is not, keep the statement and say in it how you searched (by kind of record, by date and by provider).`;
}
