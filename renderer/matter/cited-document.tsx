/** The text of a cited document beside the chat, open at the cited page with the cited words marked. */
import { useQuery } from "convex/react";
import { X } from "lucide-react";
import { useEffect, useRef } from "react";
import { api as backend } from "../../backend/_generated/api";
import { shownFilename } from "../../shared/file-names";
import { findQuote, reflow } from "../../shared/find-quote";
import { Bones, HeaderIconBtn, useFocusBack } from "../kit";
import { FileTypeIcon } from "../kit/file-type-icon";
import { DocActionsButton } from "../viewer/doc-actions";

/**
 * Where a citation points. Page and quote may both be missing: the quote, if found, decides the
 * place, then the page, and with neither the reader does not scroll.
 */
export type CitedPlace = {
  documentId: string;
  page?: number;
  quote?: string;
  /** Tells two clicks on the same citation apart: the second scrolls there again. */
  openedAt: number;
};

/**
 * Works out which page holds the quote, lets PageText mark it there, and then scrolls to the mark.
 * The document's record and its text are separate queries, so the header can be filled before the
 * text arrives.
 */
export function CitedDocument({ place, onClose }: { place: CitedPlace; onClose: () => void }) {
  const { documentId, page, quote, openedAt } = place;
  useFocusBack();
  const document = useQuery(backend.documents.get, { documentId });
  const filename = shownFilename(document?.filename ?? "");
  const pages = useQuery(backend.documents.getExtractedPages, { documentId });
  const reader = useRef<HTMLDivElement>(null);
  // Part of the scroll effect's dependencies: before the pages are loaded there is nothing to
  // scroll to, and the change to true runs it again.
  const isLoaded = pages !== undefined;
  // Searches the reflowed text because PageText is given the same form; a quote found here is
  // found there too.
  const holdsQuote = (text = "") => quote !== undefined && findQuote(reflow(text), quote) !== undefined;
  // A citation can be a page off; its words are what it means.
  const cited = pages
    ?.filter((each) => page === undefined || each.pageNumber === page)
    .find((each) => holdsQuote(each.text));
  // If the citation says page 4 but the words stand only on page 5, cited is undefined and the
  // search over all pages gives 5. If they stand on both 2 and 4, page 4 wins.
  const quoted = (cited ?? pages?.find((each) => holdsQuote(each.text)))?.pageNumber;
  // biome-ignore lint/correctness/useExhaustiveDependencies: each opening leads to its place, also a repeated one
  useEffect(() => {
    // A quote over several lines makes several marks, and the first one is taken. Without a mark
    // the cited page's section is the target.
    const target = reader.current?.querySelector("mark") ?? reader.current?.querySelector(`[data-page="${page}"]`);
    target?.scrollIntoView({ block: target.matches("mark") ? "center" : "start" });
  }, [isLoaded, documentId, page, quote, openedAt]);
  return (
    <aside
      aria-label="Document"
      className="flex w-[42%] max-w-160 min-w-80 flex-none flex-col border-l border-line bg-surface @max-xl:w-full @max-xl:max-w-none"
    >
      <header className="@container flex h-14 flex-none items-center gap-3 border-b border-line pr-3 pl-5">
        <FileTypeIcon filename={filename} size={24} />
        <h2 className="min-w-0 flex-1 truncate font-semibold" title={filename}>
          {filename || "Document"}
        </h2>
        {document && <DocActionsButton documentId={documentId} filename={document.filename} size="sm" />}
        <HeaderIconBtn label="Close the document" onClick={onClose}>
          <X />
        </HeaderIconBtn>
      </header>
      <div
        ref={reader}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: without a mouse it is scrolled by keys
        tabIndex={0}
        role="document"
        aria-label="Text of the document"
        className="min-h-0 flex-1 overflow-y-auto px-5 py-4 font-serif text-read -outline-offset-2"
      >
        {!pages && <Bones widths={[90, 80, 95, 60]} />}
        {pages?.length === 0 && (
          <p className="font-sans text-body text-muted">
            {document === null ? "This document is no longer in the matter." : "No text has been read from it yet."}
          </p>
        )}
        {pages?.map(({ pageNumber, text = "" }) => (
          <section key={pageNumber} data-page={pageNumber} className="scroll-mt-4 not-first:mt-6">
            <h3 className="mb-2 font-mono text-stamp font-medium text-muted uppercase">Page {pageNumber}</h3>
            <PageText text={reflow(text)} quote={pageNumber === quoted ? quote : undefined} />
          </section>
        ))}
      </div>
    </aside>
  );
}

/** Every line is a paragraph of its own; a quotation can run over several. */
function PageText({ text, quote }: { text: string; quote?: string }) {
  // Without a match the range is 0 to 0, which leaves every line unmarked.
  const found = (quote && findQuote(text, quote)) || { start: 0, end: 0 };
  // Blank lines are dropped, but index still counts from the start of the whole text, as the
  // quote's range does.
  return [...text.matchAll(/[^\n]+/g)].map(({ 0: line, index }) => {
    // Moves the range into the line and clamps it to the line's ends. For "Alpha beta", a line
    // break and "gamma delta", a range of 6 to 16 gives 6 to 10 in the first line, "beta", and 0
    // to 5 in the second, "gamma".
    const [from, to] = [found.start, found.end].map((place) => Math.min(Math.max(place - index, 0), line.length));
    return (
      <p key={index} dir="auto" className="break-words whitespace-pre-wrap not-first-of-type:mt-2">
        {line.slice(0, from)}
        {from !== to && (
          <mark className="border-b-2 border-accent-line bg-accent-soft text-ink">{line.slice(from, to)}</mark>
        )}
        {line.slice(to)}
      </p>
    );
  });
}
