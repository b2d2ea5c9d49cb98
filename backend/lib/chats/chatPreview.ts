import { withWrittenSources } from "../../../shared/looked-up-sources";
import { cutText } from "../../../shared/text/cut-text";
import type { Doc } from "../../_generated/dataModel";

const PREVIEW_LENGTH = 140;

/** The words of a message that the list of chats shows. */
export function previewOf(content: Doc<"chatMessages">["content"]): string {
  const text =
    typeof content === "string"
      ? content
      : content.flatMap((block) => (block.type === "text" ? [block.text] : [])).join("\n");
  // A line of plain words: neither marks of emphasis, headings and quotations, nor the note about attached files.
  const plain = withWrittenSources(text).replace(
    /\*\*|`|^(?:#{1,6}|>) |\s*\[Attached files? for this question[^\]]*\]\s*$/gm,
    "",
  );
  return cutText(plain.replace(/\s+/g, " ").trim(), PREVIEW_LENGTH);
}
