/** The rows of a citation report. What the records say is shown as plain text, whatever stands in it. */
import { type ReactNode, useState } from "react";
import { isUncompared } from "../../../shared/legal/record-quotes/record-cites";
import { isExternalHttpHref, PlainButton, StatusDot, SteadyLabel } from "../../kit";
import {
  type CorpusCite,
  citeLabel,
  type Holding,
  isNotOnFile,
  type LegalCite,
  type ProseQuote,
  type RecordCite,
} from "./citation-summary";
import { jumpToWords, paperOfText } from "./jump-to-marker";

type Dot = "good" | "waits" | "bad";
/**
 * What a row shows for a status. The words can be replaced or extended by a detail from the
 * record, while dot and tone come from the chosen look.
 */
type Look = readonly [dot: Dot, words: string, tone: string];
const GREY = "text-muted";
const RED = "text-danger";
const AMBER = "text-accent-ink";
const GREEN = "text-success";

/**
 * The shared frame of the rows, except for holdings, which have no dot. Without wraps a title is
 * cut to one line; with it, even a long unbroken word is wrapped, so the whole title can be read.
 */
function CiteRow(props: {
  dot: Dot;
  title: ReactNode;
  status: ReactNode;
  tone: string;
  wraps?: boolean;
  children?: ReactNode;
}) {
  return (
    <div className="flex gap-2.5">
      <span className="flex h-5 items-center">
        <StatusDot tone={props.dot} />
      </span>
      <div className="min-w-0 flex-1">
        <div className={`text-ui font-medium ${props.wraps ? "wrap-anywhere" : "truncate"}`}>{props.title}</div>
        <div className={`text-small wrap-anywhere ${props.tone}`}>{props.status}</div>
        {props.children}
      </div>
    </div>
  );
}

/** Leads to the place in the paper that a remark speaks of. */
function InPaper({ words, children = words }: { words: string; children?: ReactNode }) {
  // Asked on each render, not watched: a paper that appears later makes the words a button only
  // when the row renders again. Without a paper made of text there is nowhere to jump, so the
  // children stand bare.
  if (!paperOfText()) return children;
  return (
    <button
      type="button"
      title="Show in the document"
      onClick={() => jumpToWords(words)}
      className="max-w-full text-left underline-offset-3 hover:underline"
    >
      {children}
    </button>
  );
}

const withDetail = (status: string, detail: string | undefined): string => (detail ? `${status} — ${detail}` : status);

/** Only web addresses lead anywhere; others are words. */
function WebLink({ href, children }: { href: string | undefined; children: ReactNode }) {
  // A missing address takes this way too, so callers may pass an optional one unchecked. The words
  // are kept either way.
  if (!isExternalHttpHref(href)) return children;
  return (
    <a href={href} target="_blank" rel="noopener noreferrer" className="underline underline-offset-2 hover:text-ink">
      {children}
    </a>
  );
}

/**
 * Used both to recognise such a cite and to cut the sentence from its detail, so the row doesn't
 * say the same thing twice.
 */
const UNNAMED_CITE = /^This cite names no document\.\s*/;

/**
 * Being a Record over the status type, this table stops compiling when a status is added without a
 * look. The same holds for the other tables below.
 */
const RECORD_CITE: Record<RecordCite["status"], Look> = {
  verified: ["good", "Verified", GREY],
  misquoted: ["bad", "Quote not on page", RED],
  fabricated: ["bad", "Page not found", RED],
  unresolvable: ["bad", "No matching document", RED],
};

export function RecordCiteRow({ cite, onOpen }: { cite: RecordCite; onOpen?: (() => void) | undefined }) {
  const { status, detail = "" } = cite;
  const isUnnamed = status === "unresolvable" && UNNAMED_CITE.test(detail);
  // The order matters. An unnamed document has the status "unresolvable", which the table shows in
  // red, so it has to be caught first. Then come cites that could not be compared, and only the
  // rest are judged by their status.
  const [dot, text, tone]: Look = isUnnamed
    ? ["waits", "No document named", AMBER]
    : isUncompared(cite)
      ? ["waits", "Verify manually", AMBER]
      : RECORD_CITE[status];
  const label = citeLabel(cite);
  const title = onOpen ? (
    <button
      type="button"
      onClick={onOpen}
      title={label}
      className="max-w-full truncate underline-offset-3 hover:underline"
    >
      {label}
    </button>
  ) : (
    label
  );
  // A detail of "This cite names no document. Two may be meant." leaves "Two may be meant.", and
  // the row reads "No document named — Two may be meant." If nothing is left, withDetail drops the
  // dash. A verified cite shows no detail at all.
  const said = status === "verified" ? "" : detail.replace(UNNAMED_CITE, "").trim();
  return <CiteRow dot={dot} title={title} status={withDetail(text, said)} tone={tone} />;
}

const UNCOMPARED: Look = ["waits", "The quoted words were not compared with the opinion", AMBER];
const LACKING: Look = ["waits", "Not all quoted words were found in the opinion", AMBER];
const LEGAL_CITE: Record<LegalCite["status"], Look> = {
  verified: ["good", "Resolves to a real opinion", GREY],
  not_found: ["bad", "No matching opinion found", RED],
  ambiguous: ["waits", "Multiple matches — confirm", AMBER],
  unverifiable: ["waits", "Verify manually", AMBER],
};

export function LegalCiteRow({ cite }: { cite: LegalCite }) {
  const { raw, status, caseName, url, detail, quoteUnchecked, lacksQuote, pageUnchecked } = cite;
  const isVerified = status === "verified";
  // Only a verified case with unchecked quotes departs from the table, because finding the opinion
  // says nothing about the words quoted from it. summarizeCitations sets lacksQuote when a search
  // failed, and clears quoteUnchecked when it succeeded, which leads back to the table.
  const [dot, words, tone] = !isVerified || !quoteUnchecked ? LEGAL_CITE[status] : lacksQuote ? LACKING : UNCOMPARED;
  // A verified case is named, and its remarks follow: "Wooley v. Maynard — The quoted words were
  // not compared with the opinion — page not checked". The words of the look also step in when
  // there is no name, so this text is never empty.
  const text = isVerified
    ? [caseName, (quoteUnchecked || !caseName) && words, pageUnchecked && "page not checked"]
        .filter(Boolean)
        .join(" — ")
    : // Why a case is doubted is known, mostly: several may stand at a page, or another one.
      status === "ambiguous" && detail
      ? detail
      : withDetail(words, detail);
  // For a verified case the whole text is the link. For a doubtful one the doubt stays plain text
  // in front, and only the case name or "Opinion" is linked, so that the link isn't taken for the
  // verdict.
  const verdict = isExternalHttpHref(url) ? (
    <>
      {!isVerified && `${text} `}
      <WebLink href={url}>{isVerified ? text : caseName || "Opinion"} ↗</WebLink>
    </>
  ) : (
    text
  );
  // The search in the paper uses the raw citation. A case that isn't verified shows it in full,
  // since the reader has to look it up by it.
  return <CiteRow dot={dot} title={<InPaper words={raw} />} wraps={!isVerified} status={verdict} tone={tone} />;
}

const HOLDING: Record<Holding["verdict"], readonly [words: string, tone: string]> = {
  supports: ["Supports as cited ✓", GREEN],
  contradicts: ["Does NOT support as cited ✗", RED],
  unrelated: ["Opinion is about something else ✗", RED],
  partial: ["Partially supports — review", AMBER],
  cannot_determine: ["Could not be checked — review", AMBER],
};

export function HoldingRow({ holding }: { holding: Holding }) {
  // The explanation and the quoted passage are shown for each verdict except "supports". The mark
  // for a quoted opinion depends on grounded alone and can stand beside any verdict; draftQuote
  // only adds the words to its tip.
  const { cite, caseName, verdict, grounded, draftQuote, opinionQuote, explanation, url } = holding;
  const [text, tone] = HOLDING[verdict];
  return (
    <div className="pl-[18px] text-small">
      <p className="flex flex-wrap items-baseline gap-x-2">
        <strong className="text-ui font-semibold">{caseName || cite}</strong>
        <span className="font-mono text-muted">{cite}</span>
        <span className={`font-medium ${tone}`}>{text}</span>
        {grounded && (
          <span
            className={GREEN}
            data-tip={draftQuote ? `Draft quotes the opinion: “${draftQuote}”` : "Draft quotes the opinion"}
          >
            quotes the opinion ✓
          </span>
        )}
        {isExternalHttpHref(url) && <WebLink href={url}>opinion →</WebLink>}
      </p>
      {verdict !== "supports" && (
        <>
          <p className="text-soft wrap-anywhere">{explanation}</p>
          {opinionQuote && (
            <blockquote className="mt-1 border-l-2 border-line-strong pl-3 font-serif text-ui text-soft italic wrap-anywhere">
              “{opinionQuote}”
            </blockquote>
          )}
        </>
      )}
    </div>
  );
}

const CORPUS_CITE: Record<CorpusCite["verdict"], Look> = {
  verified: ["good", "Verified against the corpus", GREY],
  misquoted: ["bad", "Quoted text does not match the served text", RED],
  not_found: ["bad", "Verify manually", RED],
  ambiguous: ["waits", "Confirm currency before citing", AMBER],
  unverifiable: ["waits", "Verify manually", AMBER],
};

export function CorpusCiteRow({ cite, asOf }: { cite: CorpusCite; asOf?: string | undefined }) {
  const { raw, display, verdict, detail, corpus, disclaimer } = cite;
  // Laws not on file are picked out before the table is asked, as their verdict is "unverifiable"
  // and would come out amber. Grey fits the summary, which counts them apart from those to review.
  // For the rest, a detail replaces the words of the table instead of following them, so those
  // words serve only when there is no detail.
  const [dot, words, tone]: Look = isNotOnFile(cite)
    ? ["waits", `Not on file${asOf ? ` for ${asOf}` : ""} — verify manually`, GREY]
    : [CORPUS_CITE[verdict][0], detail || CORPUS_CITE[verdict][1], CORPUS_CITE[verdict][2]];
  // The reader sees the display form, but the jump looks for raw, the citation as it was taken
  // from the paper.
  const title = (
    <>
      <InPaper words={raw}>{display || raw}</InPaper>
      {asOf && <span className="font-normal text-muted"> as of {asOf}</span>}
    </>
  );
  return (
    <CiteRow dot={dot} title={title} status={words} tone={tone}>
      {corpus === "guidance" && (
        <p className="mt-1 rounded-mark bg-accent-soft px-2 py-1 text-small text-accent-ink">
          {withDetail("Non-binding guidance", disclaimer)}
        </p>
      )}
      <Provenance cite={cite} />
    </CiteRow>
  );
}

/** Where the text came from that a quotation was compared with. */
function Provenance({ cite }: { cite: CorpusCite }) {
  const [isOpen, setIsOpen] = useState(false);
  const { sourceUrl, versionLabel, temporalBasis, contentHash, retrievedAt } = cite;
  // temporalBasis is not asked about because it is shown only in brackets behind a version label.
  // Alone it would give a button that unfolds an empty box.
  if (!sourceUrl && !versionLabel && !contentHash && !retrievedAt) return null;
  return (
    <>
      <PlainButton size="xs" className="-ml-2" aria-expanded={isOpen} onClick={() => setIsOpen(!isOpen)}>
        <SteadyLabel align="start" show={isOpen ? "Hide source" : "Source"} labels={["Source", "Hide source"]} />
      </PlainButton>
      {isOpen && (
        <div className="rounded-mark bg-sunken px-2 py-1.5 font-mono text-stamp text-soft">
          {versionLabel && (
            <p>
              version: {versionLabel}
              {temporalBasis && ` (${temporalBasis})`}
            </p>
          )}
          {sourceUrl && (
            <p className="truncate">
              source: <WebLink href={sourceUrl}>{sourceUrl}</WebLink>
            </p>
          )}
          {retrievedAt && <p>retrieved: {retrievedAt}</p>}
          {contentHash && <p className="truncate">hash: {contentHash}</p>}
        </div>
      )}
    </>
  );
}

const MAX_QUOTE = 120;

export function ProseQuoteRow({ quote: row }: { quote: ProseQuote }) {
  const { quote, status, foundIn, detail } = row;
  // A quote of 120 characters is shown whole; one of 121 is cut to its first 117 and an ellipsis.
  // This is for display only: InPaper gets the full quote below, since the shortened one with its
  // ellipsis doesn't occur in the paper.
  const shown = quote.length > MAX_QUOTE ? `${quote.slice(0, MAX_QUOTE - 3)}…` : quote;
  const missing = detail || "Not found in any source document.";
  // Statuses other than "verified" and "not_found" share the waiting look, just as quoteRank puts
  // them between the missing quotes and the verified ones. The fallback sentence is the same for
  // both; only dot and colour tell them apart.
  const look: Look =
    status === "verified"
      ? ["good", `Found in ${foundIn || "the record"}`, GREY]
      : status === "not_found"
        ? ["bad", missing, RED]
        : ["waits", missing, AMBER];
  const [dot, text, tone] = look;
  return <CiteRow wraps dot={dot} title={<InPaper words={quote}>“{shown}”</InPaper>} status={text} tone={tone} />;
}
