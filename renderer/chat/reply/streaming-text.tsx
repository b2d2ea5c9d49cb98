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
  const shown = isStreaming ? withWholeCitations(revealed, text) : revealed;
  return shown === "" ? null : <AssistantMarkdown text={shown} {...rest} />;
}

/** A citation or link is drawn once it is whole. Before that its path and quotation would run by as raw text. */
export function withWholeCitations(revealed: string, text: string): string {
  const open = revealed.lastIndexOf("[");
  if (open < 0 || !/^[^\]\n]*(\]\([^)\n]*)?$/.test(revealed.slice(open))) return revealed;
  const rest = text.slice(open);
  const whole = /^[^\]\n]*\](\([^)\n]*\))?/.exec(rest)?.[0];
  if (whole) return text.slice(0, open + whole.length);
  return rest.includes("\n") ? revealed : text.slice(0, open);
}
