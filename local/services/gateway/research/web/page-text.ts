/** Which answers of a web site count as a readable page, and what the assistant is told when the site refuses. */
import { HttpError } from "../../../http";
import { type ReadPage, readHtml } from "./html";
import type { WebFile } from "./read";

const REFUSED = [401, 403, 451];
const GONE = [404, 410];
const HTML = ["text/html", "application/xhtml+xml"];

/** Passes on what the site said when it doesn't show the page: whether asking again makes sense depends on it. */
export function requireShown({ status, type }: Pick<WebFile, "status" | "type">): void {
  if (status >= 400) {
    const answer = REFUSED.includes(status) ? 403 : GONE.includes(status) ? 404 : 501;
    throw new HttpError(answer, `The page returned ${status}.`, "page_refused");
  }
  if (!HTML.includes(type) && type !== "application/pdf" && !/^(?:text\/|application\/(?:json|xml))/.test(type)) {
    throw new HttpError(501, `The page has an unsupported content type: ${type}.`, "unsupported_content_type");
  }
}

export function readWebPage({ body, charset, type }: WebFile): ReadPage {
  const text = decode(body, charset);
  return HTML.includes(type) ? readHtml(text) : { title: "", text: text.trim(), links: [] };
}

function decode(body: Buffer, charset: string): string {
  try {
    return new TextDecoder(charset).decode(body);
  } catch {
    // A name that nobody knows.
    return body.toString("utf8");
  }
}
