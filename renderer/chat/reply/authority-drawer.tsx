/** The cases of a reply: the list under it, and the drawer in which their opinions are read. */
import { useAction } from "convex/react";
import { useContext, useEffect, useRef, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { Drawer, extractError, isNavigableHref, Notice, OutsideLink, PlainButton, Spinner } from "../../kit";
import { AuthorityOpenContext, type ReplyAuthority } from "./contexts";
import { type OpinionParagraph, pageMarksOf, paragraphsOf } from "./opinion-text";

export function AuthoritiesList({ authorities }: { authorities: ReplyAuthority[] }) {
  // Without a provider this is undefined, and a click on a case does nothing.
  const open = useContext(AuthorityOpenContext);
  return (
    <div className="flex flex-wrap gap-x-4.5 gap-y-1 text-ui text-soft select-none">
      <h3 className="w-full text-small font-semibold text-muted">Authorities</h3>
      {authorities.map((authority) => (
        <button
          key={authority.i}
          type="button"
          onClick={() => open?.(authority)}
          className="flex min-h-6 max-w-full items-baseline gap-1.5 text-left hover:text-ink"
        >
          <span className="text-muted">§</span>
          <span className="min-w-0 truncate" title={authority.display}>
            {authority.display}
          </span>
        </button>
      ))}
    </div>
  );
}

/**
 * Only a reading that is ready has text, and useOpinion lets none in that is empty. A loading one
 * has no url, so the state has to be checked before the url is read.
 */
type Reading =
  | { state: "loading"; caseName?: string }
  | { state: "error"; caseName?: string; url?: string; error: string }
  | { state: "ready"; caseName?: string; url?: string; text: string; pinpointOffset?: number };

/**
 * Whether the drawer is open follows from authority alone, so the owner has to clear it in
 * onClose. The title prefers the name in the reading, then the one from the reply, then the bare
 * citation.
 */
export function AuthorityDrawer({ authority, onClose }: { authority?: ReplyAuthority; onClose: () => void }) {
  const reading = useOpinion(authority);
  return (
    <Drawer
      open={authority !== undefined}
      onClose={onClose}
      widthPx={560}
      title={reading?.caseName ?? authority?.caseName ?? authority?.citation}
    >
      {authority && reading && <Opinion authority={authority} reading={reading} />}
    </Drawer>
  );
}

/**
 * Fetches anew when the citation, pinpoint or name changes, and returns undefined until a first
 * citation has been taken up. When authority becomes undefined the last reading is kept, which is
 * why AuthorityDrawer tests authority as well before it draws the body.
 */
function useOpinion(authority: ReplyAuthority | undefined): Reading | undefined {
  const readOpinion = useAction(backend.citationsResearch.readOpinion);
  const [reading, setReading] = useState<Reading>();
  // Taken out as plain values, so that the effect compares these and not the object: a new
  // authority object with the same three values starts no second fetch.
  const { citation, pinpoint, caseName } = authority ?? {};
  useEffect(() => {
    if (!citation) return;
    // Each run of the effect has its own flag. If the reader goes from one case to another before
    // the first has answered, the cleanup turns the first flag off and the late answer is dropped;
    // otherwise it would replace the newer case. The request itself is not cancelled.
    let isCurrent = true;
    const show = (next: Reading) => isCurrent && setReading(next);
    show({ state: "loading", caseName });
    readOpinion({ citation, ...(pinpoint === undefined ? {} : { pinpoint }), reader: true }).then(
      (answer) => {
        const found = { caseName: answer.caseName ?? caseName, url: answer.url ?? undefined };
        const { text, error, pinpointOffset } = answer;
        // An error counts even if text came with it, and an answer with neither is shown as an
        // error too. The url goes along in both cases, so the footer can still offer the full
        // opinion when its text cannot be shown.
        if (error || !text) show({ state: "error", ...found, error: error || "No opinion text came back." });
        else show({ state: "ready", ...found, text, pinpointOffset });
      },
      (failure: unknown) => {
        // Reached when the call itself is rejected, not when the answer reports an error. The name
        // from the reply is all that is known here.
        show({ state: "error", caseName, error: extractError(failure) ?? "Could not reach the opinion service." });
      },
    );
    return () => {
      isCurrent = false;
    };
  }, [readOpinion, citation, pinpoint, caseName]);
  return reading;
}

function Opinion({ authority, reading }: { authority: ReplyAuthority; reading: Reading }) {
  const { citation, pinpoint, courtYear } = authority;
  const url = reading.state === "loading" ? undefined : reading.url;
  return (
    <div className="flex h-full flex-col">
      <div className="border-b border-line px-6 py-4">
        <p className="font-mono text-stamp font-medium tracking-[0.04em] text-muted uppercase">Authority</p>
        <h3 className="mt-1 font-semibold break-words">{authority.caseName ?? "Unnamed case"}</h3>
        <p className="text-soft">
          {citation}
          {pinpoint !== undefined && `, ${pinpoint}`}
          {courtYear && ` ${courtYear}`}
        </p>
        {reading.state === "ready" && <p className="mt-1 text-small text-success">Resolved to a published opinion.</p>}
      </div>
      <div className="min-h-0 flex-1">
        {reading.state === "loading" && (
          <p role="status" className="flex items-center gap-2 px-6 py-5 text-muted">
            <Spinner />
            Fetching the opinion…
          </p>
        )}
        {reading.state === "error" && (
          <Notice tone="warn" className="m-6">
            {reading.error}
          </Notice>
        )}
        {reading.state === "ready" && <OpinionReader {...reading} pinpoint={pinpoint} />}
      </div>
      <div className="flex flex-none items-center gap-4 border-t border-line px-6 py-3">
        {isNavigableHref(url) && <OutsideLink href={url}>Open the full opinion ↗</OutsideLink>}
        <CopyCitation display={authority.display} />
      </div>
    </div>
  );
}

function CopyCitation({ display }: { display: string }) {
  return (
    <PlainButton
      size="sm"
      className="ml-auto"
      onClick={() => {
        navigator.clipboard.writeText(display).catch(() => {}); // It still stands above, to be selected.
      }}
    >
      Copy citation
    </PlainButton>
  );
}

function OpinionReader(props: { text: string; pinpointOffset?: number; pinpoint?: number }) {
  const pane = useRef<HTMLDivElement>(null);
  const paragraphs = paragraphsOf(props.text, props.pinpointOffset);
  // With pinpoint 12 and no paragraph marked for it, the reader is told that the marker of page 12
  // was not found. Without a pinpoint nothing was asked for, and no notice appears.
  const isMissing = props.pinpoint !== undefined && !paragraphs.some(({ isPinpoint }) => isPinpoint);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each text that arrives leads to its page
  useEffect(() => {
    // Runs after the paragraphs are in the DOM and finds the target by the attribute that
    // ParagraphText sets. With no match the pane stays where it is. Renders that bring no new text
    // or offset do not scroll, so the reader keeps their place.
    pane.current?.querySelector("[data-pinpoint]")?.scrollIntoView({ block: "center" });
  }, [props.text, props.pinpointOffset]);
  return (
    <div
      ref={pane}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: a reader without a mouse has to be able to scroll it
      tabIndex={0}
      role="document"
      aria-label="Opinion"
      className="h-full space-y-3.5 overflow-y-auto px-6 py-5 font-serif text-read -outline-offset-2"
    >
      {isMissing && (
        <p className="font-sans text-ui text-muted">
          Page {props.pinpoint} marker not found in this text — showing from the top.
        </p>
      )}
      {paragraphs.map(({ key, text, isPinpoint }) => (
        <ParagraphText key={key} text={text} isPinpoint={isPinpoint} />
      ))}
    </div>
  );
}

/**
 * OpinionReader looks for the presence of data-pinpoint, not its value; React leaves the attribute
 * out when it is undefined. A piece with a page becomes a small label, "p. 12" for page 12, and
 * the others go in as bare strings, which need no key.
 */
export const ParagraphText = ({ text, isPinpoint }: Pick<OpinionParagraph, "text" | "isPinpoint">) => (
  <p
    data-pinpoint={isPinpoint ? "" : undefined}
    className={`break-words whitespace-pre-line ${
      isPinpoint ? "-mx-3 rounded-control bg-accent-soft px-3 py-2 outline outline-accent-line" : ""
    }`}
  >
    {pageMarksOf(text).map((piece) =>
      piece.page ? (
        <span
          key={piece.key}
          data-tip={`Reporter page ${piece.page}`}
          className="mx-0.5 rounded-mark bg-sunken px-1 font-mono text-stamp text-muted"
        >
          p. {piece.page}
        </span>
      ) : (
        piece.text
      ),
    )}
  </p>
);
