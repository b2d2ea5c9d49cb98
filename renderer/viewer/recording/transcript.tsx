/*
 * Shows a transcript line by line, where a click on a timed line seeks the recording. Until
 * numbered pages have arrived, or when they fail or are empty, the raw text is split into lines
 * and its stamps give the times. Both forms become one flat list, in which a quote is looked up;
 * the places found are indexes into that list and mark lines in either form. The outcome is then
 * passed to the caller and the first marked line is scrolled into view.
 */
import { useAction } from "convex/react";
import type { FunctionReturnType } from "convex/server";
import { useEffect, useMemo, useRef, useState } from "react";
import { api } from "../../../backend/_generated/api";
import { errKind, reportCaught, useLatest } from "../../kit";
import type { DocumentId } from "../document-record";
import type { Quoted } from "../text/use-marked-quote";
import { clock, lineTimestampSeconds, quotedLines } from "./transcript-lines";

export type TranscriptPagesView = FunctionReturnType<typeof api.avArtifactsNode.getTranscriptPages>;

/** The transcript in the pages and lines by which it is cited. They change when speakers get their names. */
export function useTranscriptPages(
  documentId: DocumentId,
  isEnabled: boolean,
  speakersVersion?: number,
): TranscriptPagesView | null | undefined {
  const getPages = useAction(api.avArtifactsNode.getTranscriptPages);
  // Kept together with the key it was loaded for; a null view means that loading failed.
  const [loaded, setLoaded] = useState<{ key: string; view: TranscriptPagesView | null }>();
  // Changes with the document and with the confirmation of speakers, and each change loads the
  // pages again.
  const key = `${documentId} ${speakersVersion}`;
  useEffect(() => {
    if (!isEnabled) return;
    let isStale = false;
    getPages({ documentId })
      .catch((error) => {
        reportCaught("transcript-pages", errKind(error), { documentId });
        return null;
      })
      .then((view) => isStale || setLoaded({ key, view }));
    // A late answer for an old key is dropped here.
    return () => {
      isStale = true;
    };
  }, [documentId, isEnabled, key, getPages]);
  // Pages of another key count as not loaded, so old speaker names aren't shown while the new
  // pages are on their way.
  return isEnabled && loaded?.key === key ? loaded.view : undefined;
}

type TranscriptProps = Quoted & {
  text: string;
  view: TranscriptPagesView | null | undefined;
  onSeek: (seconds: number) => void;
};

/** Line by line, each leading to its moment of the recording; numbered as soon as the pages are known. */
export function Transcript({ text, view, onSeek, quote, askedAt, onQuote }: TranscriptProps) {
  const list = useRef<HTMLDivElement>(null);
  // False for undefined, null and a view without pages; all three show the raw lines.
  const isNumbered = Boolean(view?.pages.length);
  // The list must run in the order in which the lines are drawn, since places are counted through
  // it.
  const lines = useMemo(
    () =>
      view?.pages.length
        ? view.pages.flatMap((page) => page.lines)
        : text.split("\n").map((line) => ({ t: lineTimestampSeconds(line), text: line })),
    [text, view],
  );
  // Found anew when the numbered pages replace the raw text, because the same words then stand at
  // other places.
  const found = useMemo(() => (quote ? quotedLines(lines, quote) : undefined), [lines, quote]);
  // Read through a ref, so a new callback on a render doesn't run the effect and scroll again.
  const tell = useLatest(onQuote);
  // biome-ignore lint/correctness/useExhaustiveDependencies: asking again for the same words leads there again
  useEffect(() => {
    // Without a quote nothing is told or scrolled. A quote that isn't found still tells its
    // outcome, and no line is marked to scroll to.
    if (!found) return;
    tell.current?.(found.outcome);
    list.current?.querySelector("[data-quoted]")?.scrollIntoView({ block: "center" });
  }, [found, askedAt, tell]);
  // React writes an empty string as a bare attribute and leaves out undefined. False would be
  // written as "false" and would match the selector above.
  const isQuoted = (place: number) => (found?.places.has(place) ? "" : undefined);
  return (
    <div ref={list}>
      {isNumbered && view ? (
        <NumberedTranscript view={view} isQuoted={isQuoted} onSeek={onSeek} />
      ) : (
        lines.map(({ t, text: line }, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: lines never change places
          <SeekLine key={place} t={t} quoted={isQuoted(place)} onSeek={onSeek} className="font-mono text-small">
            {line || " "}
          </SeekLine>
        ))
      )}
    </div>
  );
}

type NumberedProps = {
  view: TranscriptPagesView;
  isQuoted: (place: number) => "" | undefined;
  onSeek: (seconds: number) => void;
};

function NumberedTranscript({ view, isQuoted, onSeek }: NumberedProps) {
  // Turns a row of a page into its place in the whole list: after a page of 25 lines, row 3 of the
  // next one is place 28.
  let before = 0;
  return view.pages.map((page, index) => {
    const first = before;
    before += page.lines.length;
    // Pages off screen are skipped by the browser when it lays out and paints, with an assumed
    // height of 38rem until they have been drawn once.
    return (
      <section
        key={first}
        className="mt-6 first:mt-0 [contain-intrinsic-size:auto_38rem] [content-visibility:auto]"
        aria-label={`Page ${view.firstPageNumber + index}`}
      >
        <h3 className="mb-2 flex justify-between border-b border-line pb-1.5 font-mono text-stamp font-medium text-muted uppercase">
          Page {view.firstPageNumber + index}
          <button
            type="button"
            data-tip="Play from here"
            onClick={() => onSeek(page.startSec)}
            className="underline-offset-2 hover:underline"
          >
            {clock(page.startSec)} – {clock(page.endSec)}
          </button>
        </h3>
        {page.lines.map(({ t, text }, row) => {
          // Lines of one turn share their time, so a new time starts a turn. The first row of a
          // page has none before it and starts one whenever it has a time.
          const isTurn = page.lines[row - 1]?.t !== t;
          return (
            <SeekLine
              // biome-ignore lint/suspicious/noArrayIndexKey: lines are known by their numbers
              key={row}
              t={t}
              quoted={isQuoted(first + row)}
              onSeek={onSeek}
              className="flex font-serif text-read"
            >
              <span
                aria-hidden="true"
                className="mr-4 w-8 flex-none border-r border-line-strong pr-2 text-right font-mono text-stamp leading-6 text-muted select-none"
              >
                {row + 1}
              </span>
              <SpokenLine text={text} isTurn={isTurn} />
            </SeekLine>
          );
        })}
      </section>
    );
  });
}

function SpokenLine({ text, isTurn }: { text: string; isTurn: boolean }) {
  const [, name, words] = (isTurn && /^([^:]{1,80}:)(.*)$/s.exec(text)) || [];
  return (
    <span className="min-w-0 break-words whitespace-pre-wrap">
      {name === undefined ? (
        text
      ) : (
        <>
          <strong className="font-semibold">{name}</strong>
          {words}
        </>
      )}
    </span>
  );
}

/** With the keyboard one goes page by page: a long recording has thousands of lines. */
function SeekLine(props: {
  t: number | undefined;
  quoted: "" | undefined;
  onSeek: (seconds: number) => void;
  className: string;
  children: React.ReactNode;
}) {
  const { t, quoted, onSeek, className, children } = props;
  const look = `w-full px-1 text-left break-words whitespace-pre-wrap data-quoted:bg-accent-soft ${className}`;
  // Compared with undefined and not by truth, so that a line at second 0 can be clicked too.
  if (t === undefined) {
    return (
      <div data-quoted={quoted} className={look}>
        {children}
      </div>
    );
  }
  return (
    <button
      type="button"
      tabIndex={-1}
      data-quoted={quoted}
      onClick={() => onSeek(t)}
      className={`block select-text hover:bg-hover ${look}`}
    >
      {children}
    </button>
  );
}
