/*
 * Turns the body XML of a Word file into HTML with regular expressions. toHtml cuts the body into
 * tables and paragraphs, blockToHtml gives each its element, and runsToHtml escapes the words of
 * each run before it puts tags around them.
 */
import { escapeXml, textOf } from "./word";

/**
 * A match goes on after its end, so paragraphs inside a table aren't found again as blocks. The
 * blank or bracket after the name keeps w:pPr from passing for w:p.
 */
const BLOCK = /<w:tbl[ >][\s\S]*?<\/w:tbl>|<w:p[ >][\s\S]*?<\/w:p>/g;
const RUN = /<w:r[ >][\s\S]*?<\/w:r>/g;

/**
 * The body of a Word file as plain HTML for reading. It is built from escaped words alone, so nothing that the file
 * carries can run in the window.
 */
export function toHtml(bodyXml: string): { html: string; warnings: string[] } {
  const blocks = bodyXml.match(BLOCK) ?? [];
  const warnings = /<w:(?:drawing|pict|object)[ >]/.test(bodyXml) ? ["Pictures and drawings are left out here."] : [];
  return { html: blocks.map(blockToHtml).join("\n"), warnings };
}

function blockToHtml(xml: string): string {
  if (xml.startsWith("<w:tbl")) {
    const rows = xml.match(/<w:tr[ >][\s\S]*?<\/w:tr>/g) ?? [];
    const cells = (row: string) =>
      (row.match(/<w:tc[ >][\s\S]*?<\/w:tc>/g) ?? []).map((cell) => {
        return `<td>${(cell.match(/<w:p[ >][\s\S]*?<\/w:p>/g) ?? []).map(runsToHtml).join("<br>")}</td>`;
      });
    return `<table>${rows.map((row) => `<tr>${cells(row).join("")}</tr>`).join("")}</table>`;
  }
  const style = /<w:pStyle w:val="([^"]+)"/.exec(xml)?.[1] ?? "";
  // "Heading2" and "heading 2" give 2, a title gives 1, and 0 stands for a plain paragraph.
  const level = /^title$/i.test(style) ? 1 : Number(/^heading ?([1-6])$/i.exec(style)?.[1] ?? 0);
  const tag = level > 0 ? `h${level}` : "p";
  const bullet = /<w:numPr>/.test(xml) && level === 0 ? "• " : "";
  return `<${tag}>${bullet}${runsToHtml(xml)}</${tag}>`;
}

function runsToHtml(paragraph: string): string {
  return (paragraph.match(RUN) ?? [])
    .map((run) => {
      const text = escapeXml(textOf(run)).replaceAll("\n", "<br>");
      if (!text) return "";
      const look = /<w:rPr>[\s\S]*?<\/w:rPr>/.exec(run)?.[0] ?? "";
      const tags = [has(look, "b") && "strong", has(look, "i") && "em", has(look, "u") && "u"].filter(Boolean);
      return (
        tags.map((tag) => `<${tag}>`).join("") +
        text +
        tags
          .map((tag) => `</${tag}>`)
          .reverse()
          .join("")
      );
    })
    .join("");
}

/**
 * An element without a value switches the look on; w:val="0" or "none" doesn't.
 */
const has = (look: string, mark: string) => new RegExp(`<w:${mark}(?: w:val="(?!false|0|none)[^"]*")?/>`).test(look);
