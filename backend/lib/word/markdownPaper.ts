/*
 * Turns a Markdown reply into the paragraphs that the Word writer takes. The text is first
 * rewritten as the screen shows it, then parsed into a tree. Blocks are walked recursively with a
 * growing indent, and the inline nodes within them become runs that inherit the look of what
 * surrounds them. Text beyond the parser's limits skips all this and stays one plain paragraph.
 */
import type { Nodes, Parents, RootContent } from "mdast";
import { fromMarkdown } from "mdast-util-from-markdown";
import { gfmFromMarkdown } from "mdast-util-gfm";
import { gfm } from "micromark-extension-gfm";
import { NEXT_STEPS } from "../../../shared/chats/draft-phrases";
import { isUnreadableMarkdown } from "../../../shared/chats/markdown-limits";
import { withoutOwnFolders } from "../../../shared/documents/document-citations";
import { withWrittenSources } from "../../../shared/looked-up-sources";
import type { Paragraph, Run } from "./wordFile";

/** A reply as it reads on the screen, for a Word file. */
export function markdownParagraphs(markdown: string): Paragraph[] {
  const text = withoutOwnFolders(withWrittenSources(markdown));
  if (isUnreadableMarkdown(text)) return [{ text }];
  // Both extensions are needed: one recognises tables, task lists and footnotes, the other builds
  // their nodes. With `singleTilde` off, "~5 to ~6" keeps its tildes instead of being struck
  // through.
  const root = fromMarkdown(text, {
    extensions: [gfm({ singleTilde: false })],
    mdastExtensions: [gfmFromMarkdown()],
  });
  return root.children.flatMap((node) => blockOf(node, 0));
}

function blockOf(node: RootContent, indent: number): Paragraph[] {
  switch (node.type) {
    case "heading":
      return [{ text: runsOf(node), style: "heading" }];
    case "blockquote":
      return node.children.flatMap((child) => blockOf(child, indent + 1));
    case "list":
      return node.children.flatMap((item, at) => {
        // `checked` is a boolean only on task items; otherwise `box` is false and the number or
        // dot is used. A list that starts at 3 marks its second item "4.".
        const box = typeof item.checked === "boolean" && (item.checked ? "☑" : "☐");
        const mark = box || (node.ordered ? `${(node.start ?? 1) + at}.` : "•");
        const paragraphs = item.children.flatMap((child) => blockOf(child, indent + 1));
        return withMark(paragraphs, mark, indent + 1);
      });
    case "table":
      return [
        {
          rows: node.children.map((row, at) =>
            row.children.map((cell) => runsOf(cell, at === 0 ? { isBold: true } : {})),
          ),
        },
      ];
    case "code":
      // The block of next steps is left out of the paper; other code keeps its line breaks in a
      // single run.
      return node.lang === NEXT_STEPS ? [] : [{ text: [{ text: node.value, isCode: true }], indent }];
    case "footnoteDefinition": {
      const paragraphs = node.children.flatMap((child) => blockOf(child, indent + 1));
      return withMark(paragraphs, `[${node.identifier}]`, indent + 1);
    }
    case "thematicBreak":
    case "definition":
      return [];
    default:
      return [{ text: runsOf(node), indent }];
  }
}

/**
 * Gives the mark to the first paragraph of an item. A table can't hold one, and a nested list's
 * first item has its own: "- - a" yields an empty paragraph with the outer dot, then "a" with the
 * inner one. An empty item also gets such a paragraph, so its number isn't lost.
 */
function withMark(paragraphs: Paragraph[], mark: string, indent: number): Paragraph[] {
  const [first, ...rest] = paragraphs;
  const hasRoom = first && !("rows" in first) && !first.mark;
  return hasRoom ? [{ ...first, mark }, ...rest] : [{ text: "", indent, mark }, ...paragraphs];
}

function runsOf(node: Nodes, look: Omit<Run, "text"> = {}): Run[] {
  // Looks add up on the way down, so emphasis inside strong text is both bold and italic.
  const inside = (parent: Parents, more: Omit<Run, "text"> = {}) =>
    parent.children.flatMap((child) => runsOf(child, { ...look, ...more }));
  switch (node.type) {
    case "strong":
      return inside(node, { isBold: true });
    case "emphasis":
      return inside(node, { isItalic: true });
    case "inlineCode":
      return [{ text: node.value, ...look, isCode: true }];
    case "break":
      return [{ text: "\n" }];
    case "image":
      return [{ text: `[${node.alt || "image"}]`, ...look }];
    case "html":
      // The cell of a table has no other way to a second line.
      return [{ text: /^<br\s*\/?>$/i.test(node.value) ? "\n" : node.value, ...look }];
    case "footnoteReference":
      return [{ text: `[${node.identifier}]`, ...look }];
    case "link": {
      const words = inside(node);
      const saysAddress = node.url.includes(words.map(({ text }) => text).join(""));
      const leadsOutside = /^(?:https?|mailto):/i.test(node.url);
      return leadsOutside && !saysAddress ? [...words, { text: ` (${node.url})`, ...look }] : words;
    }
    default:
      if ("children" in node) return inside(node);
      // A line ends where the paper's does.
      return "value" in node ? [{ text: node.value.replace(/\n/g, " "), ...look }] : [];
  }
}
