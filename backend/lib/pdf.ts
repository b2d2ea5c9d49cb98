/**
 * Builds a PDF as one string and turns it into bytes at the end. The objects are collected in the
 * order of their numbers, then written while their offsets are noted for the table that closes the
 * file. `encode` leaves one byte per character, so string lengths serve as byte lengths and
 * offsets.
 */
const PAGE_HEIGHT = 792;
const TOP = 700;
/**
 * The 30th line of a page stands at 700 - 29 * 24 = 4; a 31st would fall below its edge.
 */
const LEADING = 24;

/** A PDF of typed pages with numbered lines, as transcripts have them. */
export function writeLinedPdf(title: string, pages: readonly { lines: readonly string[] }[]): ArrayBuffer {
  const objects: string[] = [];
  const add = (body: string) => objects.push(body);
  // Catalog, page tree and font are objects 1 to 3, so the second page is object 6 and its text 7.
  // The order of the `add` calls must match.
  const kids = pages.map((_, index) => `${4 + index * 2} 0 R`).join(" ");
  add("<< /Type /Catalog /Pages 2 0 R >>");
  add(`<< /Type /Pages /Kids [${kids}] /Count ${pages.length} >>`);
  add("<< /Type /Font /Subtype /Type1 /BaseFont /Courier /Encoding /WinAnsiEncoding >>");
  for (const [index, page] of pages.entries()) {
    const text = [
      at(72, PAGE_HEIGHT - 50, title),
      at(520, PAGE_HEIGHT - 50, String(index + 1)),
      ...page.lines.flatMap((line, row) => [
        at(72, TOP - row * LEADING, String(row + 1).padStart(2)),
        at(108, TOP - row * LEADING, line),
      ]),
    ];
    const content = `BT /F1 11 Tf\n${text.join("\n")}\nET`;
    const resources = "/Resources << /Font << /F1 3 0 R >> >>";
    add(
      `<< /Type /Page /Parent 2 0 R /MediaBox [0 0 612 ${PAGE_HEIGHT}] ${resources} /Contents ${5 + index * 2} 0 R >>`,
    );
    add(`<< /Length ${content.length} >>\nstream\n${content}\nendstream`);
  }
  let file = "%PDF-1.4\n";
  const offsets = objects.map((body, index) => {
    const offset = file.length;
    file += `${index + 1} 0 obj\n${body}\nendobj\n`;
    // An entry has to be exactly 20 bytes, the space before the line break included.
    return `${String(offset).padStart(10, "0")} 00000 n \n`;
  });
  const table = `xref\n0 ${objects.length + 1}\n0000000000 65535 f \n${offsets.join("")}`;
  const trailer = `trailer\n<< /Size ${objects.length + 1} /Root 1 0 R >>\nstartxref\n${file.length}\n%%EOF\n`;
  return Uint8Array.from(file + table + trailer, (character) => character.charCodeAt(0)).buffer;
}

const at = (x: number, y: number, text: string) => `1 0 0 1 ${x} ${y} Tm (${encode(text)}) Tj`;

const TYPOGRAPHIC: Record<string, string> = { "‘": "'", "’": "'", "“": '"', "”": '"', "–": "-", "—": "-", "…": "..." };

/** The standard fonts know Latin-1 only, and a string may not hold bare brackets. */
function encode(text: string): string {
  return text
    .replace(/[‘’“”–—…]/g, (character) => TYPOGRAPHIC[character] ?? "")
    .replace(/[^\x20-\x7e\xa0-\xff]/g, "?")
    .replace(/[\\()]/g, "\\$&");
}
