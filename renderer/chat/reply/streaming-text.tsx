import { AssistantMarkdown, type CiteNumbers, type OpenDocument } from "./assistant-markdown";
import type { DocumentMap } from "./citations";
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
  const shown = isStreaming ? withWholeMarks(revealed, text) : revealed;
  return shown === "" ? null : <AssistantMarkdown text={shown} {...rest} />;
}

/** What the reader sees of a text in the making: no path of a half-written citation, no stray asterisks. */
export function withWholeMarks(revealed: string, text: string): string {
  const shown = withWholeCitations(revealed, text).replace(/(^|\s)\*\*?$/, "$1");
  const lastLine = shown.slice(shown.lastIndexOf("\n") + 1);
  const openMark = /(?:^|[\s(])(\*\*?)[^\s*][^*]*$/.exec(lastLine)?.[1];
  return openMark ? `${shown.trimEnd()}${openMark}` : shown;
}

function withWholeCitations(revealed: string, text: string): string {
  const open = revealed.lastIndexOf("[");
  if (open < 0 || !/^[^\]\n]*(\]\([^)\n]*)?$/.test(revealed.slice(open))) return revealed;
  const rest = text.slice(open);
  const whole = /^[^\]\n]*\](\([^)\n]*\))?/.exec(rest)?.[0];
  if (whole) return text.slice(0, open + whole.length);
  return rest.includes("\n") ? revealed : text.slice(0, open);
}
