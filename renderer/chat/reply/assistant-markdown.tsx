/** One piece of the assistant's text: markdown whose citations open the cited document at the cited words. */
import { isValidElement, memo, type ReactNode, useMemo, useRef } from "react";
import type { Components, ExtraProps } from "react-markdown";
import { CITE_SCHEME, isAuthorityHref } from "../../../shared/chats/cite-link";
import { NEXT_STEPS } from "../../../shared/chats/draft-phrases";
import { type ReadMarkdown, SafeMarkdown, useSteady } from "../../kit";
import type { OpenDocument } from "../../platform/matter/open-document";
import type { DocumentMap } from "./citations";
import { AuthoritiesListContext, type CiteNumbers, type ReplyAuthority } from "./contexts";
import { headingLevels, TOP_LEVEL } from "./markdown-blocks";
import { NextStepsCard } from "./next-steps-card";
import { useRelatedCiteIdsInChat } from "./related-cites";
import { useLinkedReply } from "./reply-blocks";
import { ReplyLink } from "./reply-links";
import "./reply.css";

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

type BlockProps = { content: ReadMarkdown; level: number; citeNumbers: CiteNumbers; onOpenDocument: OpenDocument };

/** Drawn again only when its own text changes: of a streaming reply that is the last block. */
export const MarkdownBlock = memo(
  function MarkdownBlock({ content, level, citeNumbers, onOpenDocument }: BlockProps) {
    return (
      <SafeMarkdown
        components={elementsAt(level)}
        renderAppLink={(href, children) => (
          <ReplyLink href={href} citeNumbers={citeNumbers} onOpenDocument={onOpenDocument}>
            {children}
          </ReplyLink>
        )}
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
  td: ({ node, style, children }) => (
    <td style={style} data-long={node && lengthOf(node) > SHORT_CELL ? "" : undefined}>
      {children}
    </td>
  ),
  table: ({ children }) => (
    <div className="reply-table">
      <table>{children}</table>
    </div>
  ),
};

/** A date, an amount or a name fits into one line; more words need room to be read in. */
const SHORT_CELL = 16;

type Drawn = NonNullable<ExtraProps["node"]>;

function lengthOf(node: Drawn["children"][number]): number {
  if (node.type === "text") return node.value.length;
  if (node.type !== "element") return 0;
  // What cites a document is drawn as its number.
  const isMark =
    String(node.properties.href ?? "").startsWith(CITE_SCHEME) && !isAuthorityHref(String(node.properties.href));
  return isMark ? 2 : node.children.reduce((length, child) => length + lengthOf(child), 0);
}

function nextStepsOf(code: ReactNode): string | undefined {
  if (!isValidElement<{ className?: string; children?: ReactNode }>(code)) return undefined;
  const { className = "", children } = code.props;
  return className.startsWith(`language-${NEXT_STEPS}`) ? String(children ?? "") : undefined;
}
