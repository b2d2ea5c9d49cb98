/** How the parties of a caption stand in its left column. */
import { type CourtPageStyle, PAPER_IN } from "../../../shared/editor/court-page";
import type { CaptionParty, CaptionRecord } from "../../../shared/editor/records";
import type { FieldProps } from "./field";
import { isTexts } from "./paths";

export const PAREN_LEFT_IN = 3.4;
export const PAREN_MID_IN = 0.35;
export const TERMINATION_LEFT_IN = 3.25;
export const RIGHT_INSET_IN = 0.15;
export const CELL_PAD_IN = 0.075;
export const DEFAULT_TERMINATOR = `${"_".repeat(40)}/`;

type Group = "first" | "second";
type RowField =
  { kind: "heading" | "connector" } | { kind: "label"; group: Group } | { kind: "name"; group: Group; index: number };
export type CaptionRow = {
  /** The value and what is drawn behind it. */
  text: string;
  indent: number;
  field?: RowField;
  suffix: string;
};

export function captionRowFields({ heading, first, second, connector = "" }: CaptionRecord): CaptionRow[] {
  const blank: CaptionRow = { text: "", indent: 0, suffix: "" };
  const group = (name: Group, party: CaptionParty | undefined, ending: string): CaptionRow[] => {
    const { names = [], label = "" } = party ?? {};
    const rows = names.map((text, index): CaptionRow => {
      const suffix = index === names.length - 1 ? missing(",", text) : "";
      return { text: text + suffix, indent: 0, suffix, field: { kind: "name", group: name, index } };
    });
    const suffix = missing(ending, label);
    return [...rows, blank, { text: label + suffix, indent: 1, suffix, field: { kind: "label", group: name } }];
  };
  return [
    ...(heading === undefined
      ? []
      : [{ text: heading, indent: 0, suffix: "", field: { kind: "heading" as const } }, blank]),
    ...group("first", first, second ? "," : "."),
    ...(second
      ? [
          blank,
          { text: connector, indent: 0.5, suffix: "", field: { kind: "connector" as const } },
          blank,
          ...group("second", second, "."),
        ]
      : []),
  ];
}

/** Whoever writes the comma that they see behind a name means the same one. */
const missing = (ending: string, text: string) => (text.trimEnd().endsWith(ending) ? "" : ending);

export function captionFieldProps(field: RowField): Pick<FieldProps, "path" | "list" | "optional"> {
  if (field.kind === "name") {
    const path = [field.group, "names"];
    return { path: [...path, field.index], list: { path, index: field.index, min: 1 } };
  }
  if (field.kind === "label") return { path: [field.group, "label"] };
  return { path: [field.kind], ...(field.kind === "heading" && { optional: true }) };
}

/** `letterWidth` tells how wide the letters of a word are. */
export function wrapWords(text: string, width: number, letterWidth: (word: string) => number = () => 1): string[] {
  const lines: string[] = [];
  let current = "";
  let used = 0;
  const end = () => {
    if (current) lines.push(current);
    [current, used] = ["", 0];
  };
  for (let word of text.split(/\s+/).filter(Boolean)) {
    const letter = letterWidth(word);
    const fitting = Math.max(1, Math.floor(width / letter));
    for (; word.length > fitting; word = word.slice(fitting)) {
      end();
      lines.push(word.slice(0, fitting));
    }
    if (current && used + (1 + word.length) * letter > width) end();
    used += (current ? 1 + word.length : word.length) * letter;
    current = current ? `${current} ${word}` : word;
  }
  end();
  return lines.length > 0 ? lines : [""];
}

export type Fragment = { indent: number; range: [number, number]; suffix: string };

const FURTHER_LINES_IN = 0.25;

const isInCapitals = (word: string) => word === word.toUpperCase() && word !== word.toLowerCase();

const wrapLine = (text: string, widthIn: number, sizePt: number): string[] =>
  wrapWords(text, widthIn * 72, (word) => sizePt * (isInCapitals(word) ? 0.62 : 0.5));

/** A line of the case as it is filed: a number that is too long for it goes on the next row whole. */
export function wrapCaseLine(text: string, { paper, margins, sizePt }: CourtPageStyle): string {
  const textWidth = PAPER_IN[paper][0] - margins.left - margins.right;
  const room = textWidth - PAREN_LEFT_IN - PAREN_MID_IN - RIGHT_INSET_IN - 0.2;
  const [first = "", ...others] = wrapLine(text, room, sizePt);
  let end = first.length;
  const starts = others.map((line) => {
    const start = Math.max(end, text.indexOf(line, end));
    end = start + line.length;
    return start;
  });
  return [0, ...starts].map((start, row) => text.slice(start, starts[row])).join("\n");
}

/** Each row has a parenthesis beside it. */
export const parenthesesFor = (caseLine: string): string => caseLine.replace(/[^\n]+/g, ")");

/** Each line has a parenthesis of its own beside it, so long names are broken here and not by the page. */
function wrapParenthesisRows(rows: readonly Pick<CaptionRow, "text" | "indent">[], sizePt = 12) {
  return rows.flatMap(({ text, indent }) => {
    return wrapLine(text, PAREN_LEFT_IN - 0.2 - indent, sizePt).map((line, index) => ({
      line,
      indent: indent + (index > 0 ? FURTHER_LINES_IN : 0),
    }));
  });
}

/** The same lines as pieces of the row's value, which can be edited, and of what is only drawn behind it. */
export function wrapRow(row: CaptionRow, sizePt: number): Fragment[] {
  const { text, suffix } = row;
  const valueEnd = text.length - suffix.length;
  let end = 0;
  return wrapParenthesisRows([row], sizePt).map(({ line, indent }) => {
    const found = text.indexOf(line, end);
    const start = found < 0 ? end : found;
    end = start + line.length;
    return {
      indent,
      range: [Math.min(start, valueEnd), Math.min(end, valueEnd)],
      suffix: text.slice(Math.max(start, valueEnd), end),
    };
  });
}

/** The case lines stand in the middle beside the parties. */
export const parenthesisCaseStart = (rows: number, caseLines: number): number =>
  Math.max(0, Math.floor((rows - caseLines) / 2));

export const captionLeadRows = ({ layout, partiesBelowCaseLines, caseLines = [] }: CaptionRecord): number =>
  layout === "termination-line" && partiesBelowCaseLines ? caseLines.length : 0;

const isParty = (value: CaptionParty | undefined) => isTexts(value?.names) && typeof value?.label === "string";
const areLines = (value: unknown) => Array.isArray(value) && value.every((each) => typeof each?.text === "string");

/** Whether the record can be laid out: pasted markup may hold anything. */
export function isCaption(record: CaptionRecord): boolean {
  if (!isTexts(record.court)) return false;
  if (record.rows !== undefined) return areLines(record.rows?.left) && areLines(record.rows?.right);
  const { heading = "", connector = "", caseLines } = record;
  // The builder also takes null for a paper without an opponent.
  return (
    isParty(record.first) &&
    (!record.second || isParty(record.second)) &&
    isTexts(caseLines) &&
    isTexts([heading, connector])
  );
}
