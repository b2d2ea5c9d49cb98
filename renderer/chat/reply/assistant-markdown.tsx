/** One piece of the assistant's text: markdown whose citations open the cited document at the cited words. */
import { isValidElement, memo, type ReactNode, useContext, useMemo, useRef } from "react";
import type { Components } from "react-markdown";
import { isAuthorityHref, parseAuthorityHref, parseCiteHref } from "../../../shared/cite-link";
import { NEXT_STEPS } from "../../../shared/work-product";
import { LINK, SafeMarkdown, useSteady } from "../../kit";
import type { DocumentMap } from "./citations";
import { AuthoritiesListContext, AuthorityOpenContext, type ReplyAuthority } from "./contexts";
import { headingLevels, TOP_LEVEL } from "./markdown-blocks";
import { NextStepsCard } from "./next-steps-card";
import { useRelatedCiteIdsInChat } from "./related-cites";
import { type SourceEntry, useLinkedReply } from "./reply-blocks";
import "./reply.css";

export type OpenDocument = (documentId: string, page?: number, quote?: string) => void;
export type CiteNumbers = ReadonlyMap<string, number>;

type ReplyTextProps = {
  text: string;
  filenameToDocId: DocumentMap;
  citeNumbers: CiteNumbers;
  onOpenDocument: OpenDocument;
};

export function AssistantMarkdown({ text, filenameToDocId, citeNumbers, onOpenDocument }: ReplyTextProps) {
  const related = useRelatedCiteIdsInChat(text);
  const documents = useMemo(
    () => (related ? new Map([...filenameToDocId, ...related]) : filenameToDocId),
    [filenameToDocId, related],
  );
  const { blocks, authorities } = useLinkedReply(text, documents);
  const levels = headingLevels(blocks);
  // Blocks are drawn once, so they keep this function while the one behind it may change.
  const latestOpen = useRef(onOpenDocument);
  latestOpen.current = onOpenDocument;
  const open = useRef<OpenDocument>((...target) => latestOpen.current(...target));
  return (
    <AuthoritiesListContext value={useSteady(authorities, areSame)}>
      <div className="reply" data-reply-prose="">
        {blocks.map((content, place) => (
          <MarkdownBlock
            // biome-ignore lint/suspicious/noArrayIndexKey: a reply only grows at its end
            key={place}
            content={content}
            level={levels[place] ?? TOP_LEVEL}
            citeNumbers={citeNumbers}
            onOpenDocument={open.current}
          />
        ))}
      </div>
    </AuthoritiesListContext>
  );
}

/** A growing reply names the same cases most of the time; its links are drawn again only when one is new. */
const areSame = (before: ReplyAuthority[], after: ReplyAuthority[]): boolean =>
  before.length === after.length &&
  after.every(({ display, caseName }, i) => display === before[i]?.display && caseName === before[i].caseName);

type BlockProps = { content: string; level: number; citeNumbers: CiteNumbers; onOpenDocument: OpenDocument };

/** Drawn again only when its own text changes: of a streaming reply that is the last block. */
export const MarkdownBlock = memo(
  function MarkdownBlock({ content, level, citeNumbers, onOpenDocument }: BlockProps) {
    return (
      <SafeMarkdown
        components={elementsAt(level)}
        renderAppLink={(href, children) =>
          isAuthorityHref(href) ? (
            <AuthorityLink href={href}>{children}</AuthorityLink>
          ) : (
            <DocumentLink href={href} citeNumbers={citeNumbers} onOpenDocument={onOpenDocument}>
              {children}
            </DocumentLink>
          )
        }
      >
        {content}
      </SafeMarkdown>
    );
  },
  (before, after) => before.content === after.content && before.level === after.level,
);

/** Headings look as they were written; their place among all headings of the screen is for those who hear them. */
function elementsAt(level: number): Components {
  const known = elementsByLevel.get(level);
  if (known) return known;
  const heading = (Tag: "h1" | "h2" | "h3" | "h4" | "h5" | "h6") =>
    function Heading({ children }: { children?: ReactNode }) {
      return <Tag aria-level={level}>{children}</Tag>;
    };
  const headings = Object.fromEntries(
    (["h1", "h2", "h3", "h4", "h5", "h6"] as const).map((tag) => [tag, heading(tag)]),
  );
  const elements: Components = { ...ELEMENTS, ...headings };
  elementsByLevel.set(level, elements);
  return elements;
}

const elementsByLevel = new Map<number, Components>();

const ELEMENTS: Components = {
  pre: ({ children }) => {
    const steps = nextStepsOf(children);
    return steps === undefined ? <pre>{children}</pre> : <NextStepsCard>{steps}</NextStepsCard>;
  },
  ul: ({ children }) => <ul dir="auto">{children}</ul>,
  ol: ({ children, start }) => (
    <ol dir="auto" start={start}>
      {children}
    </ol>
  ),
  table: ({ children }) => (
    <div className="reply-table">
      <table>{children}</table>
    </div>
  ),
};

function nextStepsOf(code: ReactNode): string | undefined {
  if (!isValidElement<{ className?: string; children?: ReactNode }>(code)) return undefined;
  const { className = "", children } = code.props;
  return className.startsWith(`language-${NEXT_STEPS}`) ? String(children ?? "") : undefined;
}

function AuthorityLink({ href, children }: { href: string; children: ReactNode }) {
  const authority = useContext(AuthoritiesListContext)[parseAuthorityHref(href) ?? -1];
  const openAuthority = useContext(AuthorityOpenContext);
  if (!authority || !openAuthority) return children;
  return (
    <TextLink
      tip="Open this authority — read the opinion and confirm the cite"
      onClick={() => openAuthority(authority)}
    >
      {children}
    </TextLink>
  );
}

function DocumentLink({
  href,
  citeNumbers,
  onOpenDocument,
  children,
}: Omit<BlockProps, "content" | "level"> & { href: string; children: ReactNode }) {
  const { documentId, page, quote, isPlace, isNamed } = parseCiteHref(href);
  const open = () => onOpenDocument(documentId, page, quote);
  if (isPlace) return <PlaceLink onClick={open}>{children}</PlaceLink>;
  return (
    <CiteFootnote
      n={citeNumbers.get(documentId)}
      page={page}
      quote={quote}
      name={isNamed ? children : undefined}
      cited={!isNamed && typeof children === "string" ? children : undefined}
      onClick={open}
    />
  );
}

/** The number of a cited document; a citation that has a line to itself also says the document's name. */
export function CiteFootnote(props: {
  n?: number;
  page?: number;
  quote?: string;
  name?: ReactNode;
  /** What stands for the number where the reply is copied to. */
  cited?: string;
  onClick: () => void;
}) {
  const tip = citeTip(props.page, props.quote);
  const mark = (
    // The browser breaks lines before a button whatever stands there, but not inside this span.
    <span className="whitespace-nowrap">
      {"\u2060"}
      <button
        type="button"
        className="cite"
        data-tip={tip}
        data-cited={props.cited}
        aria-label={props.n ? `Source ${props.n}` : "Source"}
        tabIndex={props.name ? -1 : undefined}
        onClick={props.onClick}
      >
        {props.n ?? "•"}
      </button>
    </span>
  );
  if (!props.name) return mark;
  return (
    <>
      <TextLink tip={tip} onClick={props.onClick}>
        {props.name}
      </TextLink>
      {mark}
    </>
  );
}

function citeTip(page: number | undefined, quote: string | undefined): string {
  if (quote) return `Open at p.${page ?? "?"} — "${quote}"`;
  return page ? `Open this document at page ${page}` : "Open this document";
}

export const PlaceLink = ({ onClick, children }: { onClick: () => void; children: ReactNode }) => (
  <TextLink tip="Open the document here" onClick={onClick}>
    {children}
  </TextLink>
);

/** An anchor, not a button: whoever copies a reply takes the words of its links along, but no buttons. */
function TextLink({ tip, onClick, children }: { tip?: string; onClick: () => void; children: ReactNode }) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a copy drops buttons with their words
    <a
      role="button"
      tabIndex={0}
      data-tip={tip}
      // biome-ignore lint/a11y/useValidAnchor: it opens something inside the window, which has no address
      onClick={onClick}
      onKeyDown={(press) => {
        if (press.key !== "Enter" && press.key !== " ") return;
        press.preventDefault();
        onClick();
      }}
      className={`cursor-pointer ${LINK}`}
    >
      {children}
    </a>
  );
}

/** The documents under a reply, by the numbers in its text. */
export function SourcesList(props: { entries: SourceEntry[]; onOpenDocument: OpenDocument }) {
  return (
    <div className="flex flex-wrap gap-x-4.5 gap-y-1 text-ui text-soft">
      <h3 className="w-full text-small font-semibold text-muted">Sources</h3>
      {props.entries.map(({ n, docId, title }) => (
        <button
          key={docId}
          type="button"
          title={title}
          onClick={() => props.onOpenDocument(docId)}
          className="min-h-6 max-w-full truncate text-left hover:text-ink"
        >
          <span className="cite mr-1.5 ml-0 align-[1px]">{n}</span>
          {title}
        </button>
      ))}
    </div>
  );
}
