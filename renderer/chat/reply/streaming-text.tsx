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
  const shown = useSmoothStream(text, isStreaming);
  return shown === "" ? null : <AssistantMarkdown text={shown} {...rest} />;
}
