/** How the citations of a draft fared: one line, and below it every one of them. */
import { BookMarked, ChevronRight } from "lucide-react";
import { Fragment, useId, useState } from "react";
import { MAX_CASES_READ } from "../../../shared/legal/holdings-limit";
import { counted } from "../../../shared/text/counted";
import { PlainButton, SteadyLabel } from "../../kit";
import type { OpenDocument } from "../../platform/matter/open-document";
import type { DocumentId } from "../document-record";
import { type CitationSummary, holdingRank, quoteRank, RECHECK_TEXT } from "./citation-summary";
import { CorpusCiteRow, HoldingRow, LegalCiteRow, ProseQuoteRow, RecordCiteRow } from "./cite-rows";
import { jumpToAuthorityNeeded } from "./jump-to-marker";
import { useCitationSummary } from "./use-citation-summary";

/**
 * Without onOpenCite the record citations are plain labels. Without onShowMarker a marker can be
 * reached only where the draft is text on this page.
 */
type CitationReportPanelProps = {
  documentId: DocumentId;
  onOpenCite?: OpenDocument | undefined;
  /** Leads to a marker in pages that are not made of text here; counted from 0. */
  onShowMarker?: ((place: number) => void) | undefined;
};

/**
 * TONE is keyed by the kind of a single segment, SUMMARY_TONE by the tone of the whole summary.
 * Both use the same colours for good, doubtful and bad, and only segments have the muted "note".
 */
const TONE = { ok: "text-success", warn: "text-accent-ink", bad: "text-danger", note: "text-muted" } as const;
const SUMMARY_TONE = { green: "text-success", amber: "text-accent-ink", red: "text-danger" } as const;

/**
 * The body is mounted only while the panel is open. Closing it therefore also forgets which
 * sources were unfolded in the rows, since they keep that state themselves.
 */
export function CitationReportPanel(props: CitationReportPanelProps) {
  // What is left in records goes on to ReportBody. The recheck state is taken out because the rows
  // are listed even when they describe an earlier wording; only the head line and its glyph say
  // so.
  const { summary, recheck, ...records } = useCitationSummary(props.documentId);
  const [isOpen, setIsOpen] = useState(false);
  const body = useId();
  // This return has to stay below the hooks, which React needs in the same order on each render. A
  // summary is invisible when its total is 0, so a draft with nothing but missing authorities
  // still shows the panel.
  if (!summary.visible) return null;
  // The colour of the verdict is used only while the check matches the words as they stand.
  // Otherwise a green glyph would vouch for text that has changed since.
  const glyph = recheck === "current" ? SUMMARY_TONE[summary.tone] : "text-muted";
  return (
    <section aria-label="Citations" className="@container flex-none border-b border-line">
      <button
        type="button"
        aria-expanded={isOpen}
        aria-controls={body}
        onClick={() => setIsOpen(!isOpen)}
        className="flex w-full items-start gap-2.5 px-5 py-2 text-left text-small hover:bg-hover focus-visible:-outline-offset-2"
      >
        <BookMarked aria-hidden="true" size={14} className={`mt-px flex-none ${glyph}`} />
        <span className="flex-none font-mono text-stamp font-medium tracking-[0.04em] text-muted uppercase">
          Citations
        </span>
        <span className="min-w-0 flex-1">
          {recheck === "current" ? (
            <SummaryWords summary={summary} />
          ) : (
            <span className={recheck === "stale" ? "text-accent-ink" : "text-muted"}>{RECHECK_TEXT[recheck]}</span>
          )}
        </span>
        <ChevronRight
          aria-hidden="true"
          size={14}
          className={`mt-px flex-none text-soft transition-transform duration-(--calm) ${isOpen ? "rotate-90" : ""}`}
        />
      </button>
      {isOpen && (
        <div id={body} className="fades-below max-h-[40vh] space-y-5 overflow-y-auto px-5 pt-1 pb-4">
          <ReportBody {...props} {...records} summary={summary} />
        </div>
      )}
    </section>
  );
}

function SummaryWords({ summary }: { summary: CitationSummary }) {
  const { allClear, clearLabel, hasReport, segments, corpusCounts, tone } = summary;
  if (allClear) return <span className={SUMMARY_TONE[tone]}>{clearLabel}</span>;
  // Needed when there is no report with anything in it, because segments is empty then and the
  // line would have no words. With 1 problem and 2 reviews among 5 laws it reads "3 of 5 need
  // review". Laws that are not on file are left out of the 3, as they are in allClear, which is
  // why the number is at least 1 here.
  const lawsOpen = `${corpusCounts.problems + corpusCounts.review} of ${corpusCounts.total} need review`;
  // Without a report the tone comes from the laws alone, so red means that at least one was
  // misquoted or not found. With only reviews open it is amber, and the words get "warn".
  const laws = { text: lawsOpen, kind: tone === "red" ? ("bad" as const) : ("warn" as const) };
  // The segments of a report already include the counts of the laws, so the extra line is put in
  // front only when there is no report. Otherwise the same laws would be counted twice in one
  // line.
  return (hasReport ? segments : [laws, ...segments]).map(({ text, kind }, index) => (
    <Fragment key={text}>
      {index > 0 && <span className="text-faint"> · </span>}
      <span className={`whitespace-nowrap ${TONE[kind]}`}>{text}</span>
    </Fragment>
  ));
}

type ReportBodyProps = CitationReportPanelProps & Omit<ReturnType<typeof useCitationSummary>, "recheck">;

/**
 * Cases and laws are taken from the summary instead of the raw records. There equal laws are
 * merged, statutes that reached the case check are dropped once the laws have rows of their own,
 * and the results of the quote search are joined to the cases. Reading report.legalCites here
 * would make the rows disagree with the counts above them.
 */
function ReportBody({ report, corpus, summary, onOpenCite, onShowMarker }: ReportBodyProps) {
  // The report may be missing while the laws are already checked. The defaults turn it into empty
  // groups, which CiteGroup doesn't draw.
  const { recordCites = [], holdings = [], proseQuotes = [], placeholderCount = 0 } = report ?? {};
  // toSorted returns a new array, so the rows of the report keep their order for other readers.
  // The sort is stable: "contradicts" ranks 0, "partial" 2 and "supports" 4, and two holdings of
  // equal rank stay as the report has them.
  const byRank = <Row,>(rows: readonly Row[], rank: (row: Row) => number) => rows.toSorted((a, b) => rank(a) - rank(b));
  return (
    <>
      {placeholderCount > 0 && <MarkerBanner count={placeholderCount} onShowMarker={onShowMarker} />}
      <div className="grid gap-x-8 gap-y-5 @xl:grid-cols-2">
        <CiteGroup title="Record citations" rows={recordCites}>
          {(cite) => {
            const { citedDocumentId, page, quote } = cite;
            // A row can be opened only if its document is known and the caller can open documents.
            // The chain may yield an empty id instead of undefined, which the next line evens out,
            // because RecordCiteRow chooses between button and label by this value.
            const open = citedDocumentId && onOpenCite && (() => onOpenCite(citedDocumentId, page, quote));
            return <RecordCiteRow cite={cite} onOpen={open || undefined} />;
          }}
        </CiteGroup>
        <CiteGroup title="Legal authorities" rows={summary.legalCites}>
          {(cite) => <LegalCiteRow cite={cite} />}
        </CiteGroup>
        <CiteGroup
          wide
          title="Holdings — does each case support what it's cited for?"
          rows={byRank(holdings, ({ verdict }) => holdingRank(verdict))}
        >
          {(holding) => <HoldingRow holding={holding} />}
        </CiteGroup>
        <CiteGroup title="Statutes & regulations" rows={summary.corpusCites}>
          {(cite) => <CorpusCiteRow cite={cite} asOf={corpus?.asOf} />}
        </CiteGroup>
        <CiteGroup title="Quoted language" rows={byRank(proseQuotes, ({ status }) => quoteRank(status))}>
          {(quote) => <ProseQuoteRow quote={quote} />}
        </CiteGroup>
      </div>
      <p className="text-small text-muted">
        Record cites and quoted language are checked against this matter’s documents. For audio/video evidence,
        timestamp cites are verified against the machine-generated transcript — that confirms transcript fidelity, not
        what was actually said on the recording; listen before quoting in a filing. Case authorities are checked against
        the <SiteLink href={CASE_LAW_SITE}>CourtListener</SiteLink> opinion database; statutes and regulations against
        the <SiteLink href={LEGAL_CORPUS_SITE}>stattera</SiteLink> corpus with quoted-text comparison — only citation
        strings are sent, never the draft. “Not on file” means the corpus could not verify for that date — it is not a
        finding that the citation is wrong. This does not confirm an authority stands for the stated proposition; always
        read the source.
        {holdings.length > 0 &&
          ` For holdings, a model compares the sentences that cite a case with passages of its opinion, for the first ${MAX_CASES_READ} cases of a document. A case that is not listed there was not compared.`}
      </p>
    </>
  );
}

const CASE_LAW_SITE = "https://www.courtlistener.com/";
const LEGAL_CORPUS_SITE = "https://stattera.com/";

const SiteLink = ({ href, children }: { href: string; children: string }) => (
  <a href={href} target="_blank" rel="noopener noreferrer" className="underline underline-offset-2 hover:text-ink">
    {children}
  </a>
);

/**
 * An empty group yields nothing, so no heading stands without rows. Rows are keyed by place
 * because equal citations would clash as keys. The price is that state inside a row, such as an
 * unfolded source, stays with the place and not with the citation when the list changes.
 */
function CiteGroup<Row>(props: {
  title: string;
  rows: readonly Row[];
  wide?: boolean;
  children: (row: Row) => React.ReactNode;
}) {
  if (props.rows.length === 0) return null;
  return (
    <section className={`min-w-0 ${props.wide ? "@xl:col-span-2" : ""}`}>
      <h3 className="mb-2 font-mono text-stamp font-medium tracking-[0.04em] text-muted uppercase">{props.title}</h3>
      <ul className="space-y-2.5">
        {props.rows.map((row, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: equal citations stand in a report more than once
          <li key={index}>{props.children(row)}</li>
        ))}
      </ul>
    </section>
  );
}

/** Places where Tolvo found nothing to cite, each with the way there. */
function MarkerBanner({
  count,
  onShowMarker,
}: {
  /**
   * Sets how many buttons are drawn, with places from 0 to count - 1. The caller shows the banner
   * only for a count above 0.
   */
  count: number;
  onShowMarker?: ((place: number) => void) | undefined;
}) {
  // The text of the page is tried first, and onShowMarker is asked only if no marker could be
  // reached there. Both get the same place counted from 0. If the callback is missing too, the
  // click does nothing.
  const show = (place: number) => {
    if (!jumpToAuthorityNeeded(place)) onShowMarker?.(place);
  };
  return (
    <div className="flex flex-wrap items-center gap-x-4 gap-y-2 rounded-control border border-accent-line bg-accent-soft px-3 py-2 text-small text-soft">
      <p className="min-w-0 flex-[1_1_16rem]">
        <strong className="font-semibold text-ink">{counted(count, "spot")}</strong> marked{" "}
        <code className="font-mono text-ink">[AUTHORITY NEEDED]</code> — Tolvo had no citable authority here. Supply one
        before filing.
      </p>
      <div className="flex flex-wrap gap-1">
        {Array.from({ length: count }, (_, place) => {
          // The label counts from 1 while the place counts from 0: the first of three markers has
          // place 0 and reads "#1 →". A single marker needs no number and says "Show me →".
          const numbered = `#${place + 1} →`;
          return (
            <PlainButton
              // biome-ignore lint/suspicious/noArrayIndexKey: markers are known by their places
              key={place}
              size="sm"
              className="border-accent-line! text-accent-ink!"
              onClick={() => show(place)}
            >
              <SteadyLabel show={count === 1 ? "Show me →" : numbered} labels={["Show me →", numbered]} />
            </PlainButton>
          );
        })}
      </div>
    </div>
  );
}
