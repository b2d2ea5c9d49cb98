/** Holds a paper's quotations of the record to the matter's own documents: the words have to stand there. */
import type { ReviewHit } from "../../../../bridge/records";
import { baseName } from "../../../../shared/file-names";
import { needleMatches, normalizeForQuoteMatch } from "../../../../shared/legal/holds-quotation";
import { claimedRecordQuotes, type RecordQuoteClaim } from "../../../../shared/legal/record-quotes/claimed-quotes";
import { lostWords } from "../../../../shared/legal/record-quotes/lost-words";
import { wrongTranscriptPage } from "../../../../shared/legal/record-quotes/transcript-pages";
import { shorten, shortenAtWord } from "../../../../shared/text/cut-text";
import { MATCH_CAP } from "../scan/placeholders";
import type { RecordQuoteOptions, UnitKind } from "../types";
import { readingsOfRecord } from "./readings-of-record";
import { numberedPages, readOverPages } from "./record-pages";
import { type RecordText, readRecordTexts } from "./record-texts";
import { waitingHit } from "./texts-still-coming";
import { findUncompared, findWrongPages } from "./wrong-pages";

/**
 * Compares the quotations that a paper takes from the record with the matter's texts and words a
 * hit for those that fail. findUntrue sorts them into absent, shortened in a way that changes the
 * sense, and cited from another page; findMisquotations then drops what can't be compared and
 * writes for the audience. The cap holds for absent and misplaced quotations separately, so the
 * model can get twelve of both.
 */
const MAX_HITS = 12;

export async function findMisquotations(
  units: readonly string[],
  unitKind: UnitKind,
  { root, deliverableRel, audience = "attorney", unread = 0 }: RecordQuoteOptions,
): Promise<ReviewHit[]> {
  const claims = claimedRecordQuotes(units);
  const texts = readRecordTexts(root, { except: deliverableRel, area: "prose-quotes-mirror-read" });
  // A paper without quotations doesn't open the record here. The page checks below still run for
  // the model, since a bare page citation can be wrong too.
  const absent = claims.length > 0 ? await findUntrue(claims, texts) : [];
  // A text still to come may hold the words, so one waiting hit stands in for all findings.
  if (absent.length > 0 && unread) return [waitingHit("quote_check_waits", unitKind, absent[0]?.unit)];
  const words = absent.map(({ quote }) => quote);
  const uncompared = await findUncompared(words, units, root);
  // Misplaced words do stand in the record, and uncompared ones may, so neither may be called
  // absent.
  const untrue = absent.filter(({ quote, misplaced }) => !misplaced && !uncompared.includes(quote));
  const write = audience === "model" ? proseQuoteMessage : proseQuoteAttorneyNote;
  const hits = untrue.slice(0, MAX_HITS).map(({ quote, unit, lost }) => ({
    pattern: lost ? "quote_loses_words" : "quote_not_in_record",
    match: shortenAtWord(quote, MATCH_CAP),
    unit,
    unitKind,
    snippet: lost ? lossNote(quote, lost) : write(quote),
  }));
  // The attorney sees wrong pages in the paper's citation report.
  if (audience === "attorney") return hits;
  const missing = untrue.map(({ quote }) => quote);
  const misplaced = absent.flatMap((claim) => misplacedHit(claim, unitKind) ?? []).slice(0, MAX_HITS);
  return [...hits, ...misplaced, ...(await findWrongPages(units, unitKind, root, missing))];
}

function misplacedHit({ quote, unit, misplaced }: Untrue, unitKind: UnitKind): ReviewHit | undefined {
  if (!misplaced) return undefined;
  const match = shortenAtWord(quote, MATCH_CAP);
  const snippet = `“${match}” — ${misplaced} Correct the citation.`;
  return { pattern: "wrong_page_cited", match, unit, unitKind, snippet };
}

type Untrue = RecordQuoteClaim & {
  /** How the record reads where the quotation leaves out a "not" or an exception. */
  lost?: string;
  /** Tells where the words stand in a transcript that is cited for another page. */
  misplaced?: string;
};

/** The quotations that stand nowhere in the record as they are, but only with a "not", an exception or another page. */
async function findUntrue(claims: readonly RecordQuoteClaim[], texts: AsyncIterable<RecordText>): Promise<Untrue[]> {
  // Keyed by the normalized words, the form in which needleMatches compares them with the record.
  const pending = new Map<string, Untrue>(claims.map((claim) => [normalizeForQuoteMatch(claim.quote), claim]));
  for await (const { path, text } of texts) {
    // The pages are taken from the raw text, because the readings below run over page edges.
    const pages = numberedPages(text);
    for (const record of readingsOfRecord(readOverPages(text))) {
      for (const [quotation, claim] of pending) {
        if (!needleMatches(record, quotation)) continue;
        const lost = lostWords(record, quotation);
        const misplaced = wrongTranscriptPage(claim, baseName(path), pages);
        // A clean match on a fitting page removes the claim, whatever was noted before. Otherwise
        // a wrong page outranks lost words: once misplaced is set, lost is no longer added.
        // Setting a key that the map already has keeps its place, so the loop doesn't meet it
        // again.
        if (lost && !claim.misplaced) pending.set(quotation, { ...claim, lost });
        else if (misplaced) pending.set(quotation, { ...claim, misplaced });
        else if (!lost) pending.delete(quotation);
      }
      // Returning here also ends the reading of further documents.
      if (pending.size === 0) return [];
    }
  }
  return [...pending.values()];
}

const SHOWN_WHOLE = 160;
const SHOWN_HEAD = 80;
const SHOWN_TAIL = 40;

function proseQuoteMessage(quote: string): string {
  // A quotation of 161 characters shows 80 and 40, so 41 are hidden; one of 160 is shown whole.
  const hidden = quote.length - SHOWN_HEAD - SHOWN_TAIL;
  const shown =
    quote.length <= SHOWN_WHOLE
      ? quote
      : `${quote.slice(0, SHOWN_HEAD).trimEnd()} [… ${hidden} characters of the quotation not shown …] ${quote.slice(-SHOWN_TAIL).trimStart()}`;
  return `“${shown}” is in quotation marks and attributed to a source, but those words appear in no document in this matter. Quote the source's exact words (verbatim, from the extracted text) or remove the quotation marks and paraphrase — quotation marks assert verbatim text.`;
}

/**
 * The fixed words of the attorney's note take 117 characters, so 83 for the quotation bring it to
 * 200. shorten gets one less, which leaves room for its ellipsis.
 */
const NOTE_QUOTE_CHARS = 83;

function proseQuoteAttorneyNote(quote: string): string {
  const shown = shorten(quote, NOTE_QUOTE_CHARS - 1);
  return `Quoted words not found in the matter's documents: “${shown}”. Quote the source exactly or paraphrase without quotation marks.`;
}

const lossNote = (quote: string, lost: string): string =>
  `The quotation “${shorten(quote, NOTE_QUOTE_CHARS - 1)}” leaves out words that change what was said. The document reads: “…${lost}…”. Quote these words too.`;
