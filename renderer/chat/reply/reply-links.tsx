/** What a reader can open from a reply: the documents and places it cites, and the opinions of courts. */
import { type ReactNode, useContext } from "react";
import { isAuthorityHref, parseAuthorityHref, parseCiteHref } from "../../../shared/chats/cite-link";
import { LINK } from "../../kit";
import type { OpenDocument } from "../../platform/matter/open-document";
import { AuthoritiesListContext, AuthorityOpenContext, type CiteNumbers } from "./contexts";
import type { SourceEntry } from "./source-numbers";

type ReplyLinkProps = { href: string; citeNumbers: CiteNumbers; onOpenDocument: OpenDocument; children: ReactNode };

export const ReplyLink = (props: ReplyLinkProps) =>
  isAuthorityHref(props.href) ? (
    <AuthorityLink href={props.href}>{props.children}</AuthorityLink>
  ) : (
    <DocumentLink {...props} />
  );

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

function DocumentLink({ href, citeNumbers, onOpenDocument, children }: ReplyLinkProps) {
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
    <div className="flex flex-wrap gap-x-4.5 gap-y-1 text-ui text-soft select-none">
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
