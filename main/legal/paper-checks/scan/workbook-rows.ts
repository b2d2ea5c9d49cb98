/** The rows of a workbook as lines of text, so that the checks and the reviewer see what a table says and leaves out. */
import { DAY_MS } from "../../../../shared/day-ms";
import { attributeOf, decodeXmlText, nextTag } from "../../../../shared/xml";
import { openZip } from "../../word/zip";

const SHEET = /^xl\/worksheets\/sheet(\d+)\.xml$/;
const MAX_ROWS = 50_000;
/** A file may name any column. */
const MAX_EMPTY = 200;

/** One line a row, at the row's own number on the first sheet; nothing when it is no workbook. */
export function workbookRows(bytes: Uint8Array): string[] | undefined {
  const file = openZip(bytes);
  const numberOf = (name: string) => Number(SHEET.exec(name)?.[1]);
  const sheets = file?.names.filter((name) => SHEET.test(name)).sort((a, b) => numberOf(a) - numberOf(b)) ?? [];
  if (!file || sheets.length === 0) return undefined;
  const shared = textsIn(file.read("xl/sharedStrings.xml")?.toString("utf8") ?? "", "si");
  const dateStyles = findDateStyles(file.read("xl/styles.xml")?.toString("utf8") ?? "");
  return sheets
    .flatMap((name) => readRows(file.read(name)?.toString("utf8") ?? "", shared, dateStyles))
    .slice(0, MAX_ROWS);
}

function readRows(xml: string, shared: readonly string[], dateStyles: ReadonlySet<number>): string[] {
  const rows: string[] = [];
  let cells: string[] = [];
  /** The columns before the cell. */
  let before = 0;
  let isShared = false;
  let isDate = false;
  for (let tag = nextTag(xml, 0); tag; tag = nextTag(xml, tag.end)) {
    if (tag.name === "row" && tag.kind === "open") {
      const number = Number(attributeOf(xml, tag, "r"));
      while (rows.length < Math.min(number - 1, MAX_ROWS)) rows.push("");
      cells = [];
    } else if (tag.name === "row" && tag.kind === "close") rows.push(cells.join(" | "));
    else if (tag.name === "c" && tag.kind === "open") {
      before = Math.min(columnOf(attributeOf(xml, tag, "r")) - 1, MAX_EMPTY);
      const type = attributeOf(xml, tag, "t") ?? "n";
      isShared = type === "s";
      isDate = type === "n" && dateStyles.has(Number(attributeOf(xml, tag, "s")));
    } else if ((tag.name === "v" || tag.name === "t") && tag.kind === "open") {
      const value = decodeXmlText(xml.slice(tag.end, nextTag(xml, tag.end)?.start));
      // Empty cells hold no value: what follows them must stay under its own heading.
      while (cells.length < before) cells.push("");
      cells.push(isShared ? (shared[Number(value)] ?? "") : isDate ? dayOf(Number(value)) : value);
    }
  }
  return rows;
}

/** 3 for "C7"; 0 where the cell doesn't say its place. */
const columnOf = (place = ""): number =>
  [...place.replace(/\d+$/, "")].reduce((column, letter) => column * 26 + letter.charCodeAt(0) - 64, 0);

/** The first day of a workbook's calendar, which counts a 29th of February 1900. */
const DAY_ZERO = Date.UTC(1899, 11, 30);
/** A file may hold any number. */
const LAST_DAY = 2_958_465;

function dayOf(serial: number): string {
  if (!(serial >= 0 && serial <= LAST_DAY)) return String(serial);
  return new Date(DAY_ZERO + serial * DAY_MS).toISOString().slice(0, 10);
}

/** The numbers of the cell styles that show a number as a day. */
function findDateStyles(xml: string): ReadonlySet<number> {
  const dateFormats = new Set([14, 15, 16, 17, 22]);
  const styles = new Set<number>();
  let isInCells = false;
  let style = 0;
  for (let tag = nextTag(xml, 0); tag; tag = nextTag(xml, tag.end)) {
    if (tag.name === "cellXfs") isInCells = tag.kind === "open";
    if (tag.kind === "close") continue;
    const format = Number(attributeOf(xml, tag, "numFmtId"));
    if (tag.name === "numFmt") {
      const code = decodeXmlText(attributeOf(xml, tag, "formatCode") ?? "").replace(/"[^"]*"|\[[^\]]*\]|\\./g, "");
      if (/[dy]/i.test(code)) dateFormats.add(format);
    } else if (isInCells && tag.name === "xf") {
      if (dateFormats.has(format)) styles.add(style);
      style++;
    }
  }
  return styles;
}

/** The text of each element of that name, its runs joined. */
function textsIn(xml: string, element: string): string[] {
  const texts: string[] = [];
  for (let tag = nextTag(xml, 0); tag; tag = nextTag(xml, tag.end)) {
    if (tag.name === element && tag.kind !== "close") texts.push("");
    else if (tag.name === "t" && tag.kind === "open" && texts.length > 0) {
      texts[texts.length - 1] += decodeXmlText(xml.slice(tag.end, nextTag(xml, tag.end)?.start));
    }
  }
  return texts;
}
