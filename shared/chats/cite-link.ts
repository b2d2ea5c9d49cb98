/**
 * The links through which a rendered reply opens things inside the application. They travel through markdown as
 * ordinary link targets: `tolvo-cite:ID?page=4&q=WORDS` opens a document, `tolvo-cite:case?i=0` a court's opinion.
 */

export const CITE_SCHEME = "tolvo-cite:";
export const AUTHORITY_HREF_PREFIX = `${CITE_SCHEME}case?i=`;

export type DocumentLink = {
  documentId: string;
  page?: number;
  /** Words to highlight in the opened document. */
  quote?: string;
  /** The link stands for a place in a delivered document, and shows its own words. */
  isPlace: boolean;
  /** The citation stands alone on its line, so the reader sees the document's name. */
  isNamed: boolean;
};

export function documentHref(documentId: string, link: { page?: string; quote?: string; isNamed?: boolean }): string {
  const parameters = new URLSearchParams();
  if (link.page) parameters.set("page", link.page);
  if (link.quote) parameters.set("q", link.quote);
  if (link.isNamed) parameters.set("as", "named");
  const query = parameters.toString();
  return CITE_SCHEME + documentId + (query && `?${query}`);
}

export function parseCiteHref(href: string): DocumentLink {
  const [documentId = "", query = ""] = splitOnce(href.slice(CITE_SCHEME.length), "?");
  const parameters = new URLSearchParams(query);
  const page = parameters.get("page");
  const as = parameters.get("as");
  return {
    documentId,
    ...(page && /^\d+$/.test(page) ? { page: Number(page) } : {}),
    ...(parameters.has("q") ? { quote: parameters.get("q") ?? "" } : {}),
    isPlace: as === "place",
    isNamed: as === "named",
  };
}

export const isAuthorityHref = (href: string): boolean => href.startsWith(AUTHORITY_HREF_PREFIX);

/** The index of the authority in the list of its text. */
export function parseAuthorityHref(href: string): number | undefined {
  const index = isAuthorityHref(href) ? href.slice(AUTHORITY_HREF_PREFIX.length) : "";
  return /^\d+$/.test(index) ? Number(index) : undefined;
}

function splitOnce(text: string, at: string): string[] {
  const position = text.indexOf(at);
  return position < 0 ? [text] : [text.slice(0, position), text.slice(position + at.length)];
}
