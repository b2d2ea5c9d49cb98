/** Matter folders and papers for tests. */
import { mkdirSync, mkdtempSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { escapeXml } from "../../../shared/xml";
import { documentXml, makeDocx } from "../word/testing";

/** A matter's folder that holds these files. */
export function matterFolder(files: Record<string, string | Uint8Array> = {}): string {
  const root = mkdtempSync(join(tmpdir(), "matter-"));
  for (const [path, content] of Object.entries(files)) {
    mkdirSync(dirname(join(root, path)), { recursive: true });
    writeFileSync(join(root, path), content);
  }
  return root;
}

/** The mirrored text of the matter's documents, by their paths. */
export function recordOf(documents: Record<string, string>): string {
  return matterFolder(
    Object.fromEntries(Object.entries(documents).map(([path, text]) => [`.tolvo/text/${path}.txt`, text])),
  );
}

/** A Word file of plain paragraphs; a line feed becomes a line break. */
export function paper(paragraphs: readonly string[], parts: Record<string, string> = {}): Buffer {
  return makeDocx({ "word/document.xml": documentXml(paragraphs.map(paragraph).join("")), ...parts });
}

export function paragraph(text: string): string {
  const lines = text.split("\n").map((line) => `<w:t xml:space="preserve">${escapeXml(line)}</w:t>`);
  return `<w:p><w:r>${lines.join("<w:br/>")}</w:r></w:p>`;
}
