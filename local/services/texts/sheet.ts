/*
 * Turns the XML inside a workbook into lines of text with patterns instead of a parser. The shared
 * strings are collected first, because a cell often holds just a position in that list. Each sheet
 * then becomes one string: its name, and below it a line for each row.
 */
import { readOfficeFile, unescapeXml } from "./office";

/** The sheets of an Excel file as comma-separated values, one page a sheet. Dates stay the numbers Excel keeps. */
export function sheetText(bytes: Uint8Array): string[] {
  const files = readOfficeFile(bytes, /^xl\/(workbook|sharedStrings|worksheets\/sheet\d+)\.xml$/);
  const shared = [...(files.get("xl/sharedStrings.xml") ?? "").matchAll(/<si>(.*?)<\/si>/gs)].map(([, si]) =>
    words(si),
  );
  const names = [...(files.get("xl/workbook.xml") ?? "").matchAll(/<sheet [^>]*name="([^"]*)"/g)];
  return [...files]
    .flatMap(([path, xml]) => {
      // The workbook and the shared strings have no number in their path; they give NaN and drop
      // out here.
      const number = Number(/sheet(\d+)\.xml$/.exec(path)?.[1]);
      return number ? [{ number, xml }] : [];
    })
    .sort((a, b) => a.number - b.number)
    .map(({ xml }, i) => `${unescapeXml(names[i]?.[1] ?? "")}\n${rowsOf(xml, shared).join("\n")}`);
}

function rowsOf(xml: string, shared: string[]): string[] {
  return [...xml.matchAll(/<row [^>]*>(.*?)<\/row>/gs)].map(([, row = ""]) => {
    const cells: string[] = [];
    for (const [, attributes = "", content = ""] of row.matchAll(/<c ([^>]*?)(?:\/>|>(.*?)<\/c>)/gs)) {
      // Empty cells may be left out of a row, so the cell's own reference places it: a row that
      // has just C4 gets two empty values before it.
      const column = columnOf(/r="([A-Z]+)/.exec(attributes)?.[1]) ?? cells.length;
      cells[column] = csvCell(cellText(attributes, content, shared));
    }
    return Array.from(cells, (cell) => cell ?? "").join(",");
  });
}

function cellText(attributes: string, content: string, shared: string[]): string {
  const value = unescapeXml(/<v>(.*?)<\/v>/s.exec(content)?.[1] ?? "");
  if (attributes.includes('t="s"')) return shared[Number(value)] ?? "";
  return attributes.includes('t="inlineStr"') ? words(content) : value;
}

function words(xml = ""): string {
  return unescapeXml([...xml.matchAll(/<t(?: [^>]*)?>([^<]*)<\/t>/g)].map(([, text]) => text).join(""));
}

/** "A" is column 0, "AA" column 26. */
function columnOf(letters: string | undefined): number | undefined {
  if (!letters) return undefined;
  // "AB" goes from 1 to 1 * 26 + 2 = 28, less one is column 27.
  return [...letters].reduce((column, letter) => column * 26 + letter.charCodeAt(0) - 64, 0) - 1;
}

function csvCell(text: string): string {
  return /[",\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text;
}
