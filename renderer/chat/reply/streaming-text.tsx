/** The text of a reply while it is written: it appears steadily, and half-written bold words are bold already. */
import type { OpenDocument } from "../../platform/matter/open-document";
import { AssistantMarkdown } from "./assistant-markdown";
import type { DocumentMap } from "./citations";
import type { CiteNumbers } from "./contexts";
import { useSmoothStream } from "./smooth-stream";

export function StreamingText(props: {
  text: string;
  isStreaming: boolean;
  filenameToDocId: DocumentMap;
  citeNumbers: CiteNumbers;
  onOpenDocument: OpenDocument;
}) {
  const { text, isStreaming, ...rest } = props;
  const revealed = useSmoothStream(text, isStreaming);
  const shown = isStreaming ? withClosedMarks(revealed) : revealed;
  return shown === "" ? null : <AssistantMarkdown text={shown} {...rest} />;
}

/** Emphasis that is half-written shows as such, and of a half-written link its words, so that no marks come and go. */
export function withClosedMarks(text: string): string {
  // A long reply comes here many times a second, and only its last line can be half-written.
  const start = text.lastIndexOf("\n") + 1;
  const line = text
    .slice(start)
    .replace(/(^|\s)\*\*?$/, "$1")
    .replace(/\[([^[\]]+)\]\([^()\s]*$/, "$1");
  // "2019 WL 12, at *3" names a page.
  const open = /(?:^|[\s(])(\*\*|\*(?!\d))[^\s*][^*]*$/.exec(line)?.[1];
  return withoutBegunTable(text.slice(0, start) + (open ? `${line.trimEnd()}${open}` : line));
}

/** Until the line below its head is whole, a table would show as text full of bars. */
function withoutBegunTable(text: string): string {
  const start = text.lastIndexOf("\n\n") + 1;
  const begun = /(?<!(?:^|\n)\|.*\n)(?<=^|\n)\|.*(?:\n[|: -]*)?$/.exec(text.slice(start));
  return begun ? text.slice(0, start + begun.index) : text;
}
