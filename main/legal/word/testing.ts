/** Word files for tests, made of the parts that matter to each. */
import { writeZip } from "./zip";

export const W = 'xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"';

export function makeDocx(parts: Record<string, string>): Buffer {
  return writeZip(Object.entries(parts).map(([name, text]) => ({ name, data: Buffer.from(text) })));
}

/** The text of `word/document.xml` around paragraphs and, if any, the page set-up. */
export function documentXml(body: string): string {
  return `<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n<w:document ${W}><w:body>${body}</w:body></w:document>`;
}
