/** A linked reply written out as Markdown, for tests to compare. */
import type { Nodes } from "mdast";
import type { ReadMarkdown } from "../../kit";
import type { DocumentMap } from "./citations";
import { linkReply } from "./reply-blocks";

const MARKS: Record<string, string> = { emphasis: "*", strong: "**" };

export const written = ({ root }: ReadMarkdown): string => write(root);

export const linkedText = (text: string, documents: DocumentMap = new Map()): string =>
  linkReply(text, documents).blocks.map(written).join("\n\n");

/**
 * Tables and rows have no separator of their own, so cells run together as
 * "|Item|Source|Paid|Rent" and an expectation shows no row breaks.
 */
function write(node: Nodes): string {
  if (node.type === "inlineCode") return `\`${node.value}\``;
  if (node.type === "break") return "\n";
  if (node.type === "tableCell") return `|${node.children.map(write).join("")}`;
  // A node with neither children nor a value, such as a thematic break, adds nothing. Breaks are
  // handled above because they would vanish here too.
  if (!("children" in node)) return "value" in node ? node.value : "";
  const words = node.children.map(write).join(["root", "list", "listItem"].includes(node.type) ? "\n" : "");
  const mark = MARKS[node.type] ?? "";
  return node.type === "link" ? `[${words}](${node.url})` : mark + words + mark;
}
