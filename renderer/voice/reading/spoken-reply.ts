/** Makes a reply that was written for the screen into one that can be heard. */
import type { Nodes } from "mdast";
import { citationBrackets, withoutOwnFolders } from "../../../shared/documents/document-citations";
import { withLinkedSources } from "../../../shared/looked-up-sources";
import { sentences, speakFiles } from "../../chat/message/spoken-text";
import { citeStandsAlone } from "../../chat/reply/citations";
import { readMarkdown } from "../../kit";

const CODE_NOTE = "(See the code on screen.)";
const TABLE_NOTE = "(See the table on screen.)";
const SHORT_CHARS = 900;

/** What the screen shows of it, without what only the eye can use: a table, code, and where a document was cited. */
export function speakable(markdown: string): string {
  const { root } = readMarkdown(withoutCitations(withLinkedSources(markdown)));
  return speakFiles(blocksOf(root.children))
    .replace(/[ \t]+/g, " ")
    .replace(/ \((?:see(?: also)?|cf\.)?[ ,;]*\)/gi, "") // a citation stood there
    .replace(/ ?\n ?/g, "\n")
    .replace(/\n{3,}/g, "\n\n")
    .replace(/ +(?=[.,;:!?])/g, "")
    .trim();
}

/** A citation is a small mark on the screen. Only a document that has a line to itself, as in a list, shows its name. */
function withoutCitations(markdown: string): string {
  let text = "";
  let from = 0;
  const brackets = [...citationBrackets(markdown)];
  for (const { start, end, citations } of brackets) {
    const isName = citations.every(({ page, time, quote }) => !page && !time && !quote);
    const isShown = isName && citeStandsAlone(markdown, start, brackets);
    // As code, a name like "Notice to Quit.docx" stays whole.
    const names = citations.flatMap(({ name }) => (name ? `\`${withoutOwnFolders(name)}\`` : []));
    text += markdown.slice(from, start) + (isShown ? names.join("; ") : "");
    from = end;
  }
  return (text + markdown.slice(from)).replace(/\[(?=[^\]\n]*\bpp?\. *\d)[^\]\n]*\](?:\([^)\n]*\))?/g, "");
}

/** What belongs to the paragraph above it follows without a pause. */
const blocksOf = (blocks: readonly Nodes[]): string =>
  blocks.reduce((above, block) => {
    const gap = block.type === "paragraph" || block.type === "heading" ? "\n\n" : "\n";
    return `${above}${gap}${wordsOf(block)}`;
  }, "");

function wordsOf(node: Nodes): string {
  switch (node.type) {
    case "text":
    case "html": // Nothing but words on the screen, too, such as "<Client Name>".
      return node.value;
    case "inlineCode":
      return speakFiles(`\`${node.value}\``).replace(/^`|`$/g, "");
    case "break":
      return "\n";
    case "code":
      return CODE_NOTE;
    case "table":
      return TABLE_NOTE;
    case "list":
    case "listItem":
    case "blockquote":
    case "footnoteDefinition":
      return blocksOf(node.children).trim();
    default:
      return "children" in node ? node.children.map(wordsOf).join("") : "";
  }
}

/** The beginning of a reply, and whether more of it stands on the screen. */
export function shortVersion(markdown: string, maxChars = SHORT_CHARS): { text: string; more: boolean } {
  const body = markdown
    .replace(/\r\n/g, "\n")
    .replace(/^\s{0,3}#{1,6}\s.*$/gm, "")
    .replace(/^\s*(\*\*|__)[^*_\n]+\1:?\s*$/gm, "");
  const lines = speakable(body)
    .split("\n")
    .map((line) => line.trim())
    .filter(Boolean);
  const said = lines.filter((line) => line !== CODE_NOTE && line !== TABLE_NOTE);
  const all = sentences(said.map((line) => (/[.!?:;]["'”’)\]]*$/.test(line) ? line : `${line}.`)).join("\n"));
  let length = 0;
  let taken = 0;
  for (const sentence of all) {
    if (taken > 0 && length + sentence.length > maxChars) break;
    length += sentence.length + 1;
    taken++;
  }
  return { text: all.slice(0, taken).join(" ").trim(), more: said.length < lines.length || taken < all.length };
}
