/** Gives a table the columns that it has in the Word file: other widths would break other lines. */
import { Extension } from "@tiptap/core";
import type { Node } from "@tiptap/pm/model";
import { Plugin, PluginKey } from "@tiptap/pm/state";
import { Decoration, DecorationSet } from "@tiptap/pm/view";
import { type CourtPageStyle, PAPER_IN } from "../../../shared/editor/court-page";

const TWIPS_PER_IN = 1440;
const LETTER_TEXT_TWIPS = 6.5 * TWIPS_PER_IN;
/** Room for a wide letter of the table's type, and for the padding of a cell. */
const LETTER_TWIPS = 125;
const BROAD_FACES: ReadonlySet<string> = new Set(["Arial", "Verdana", "Bookman Old Style", "Century Schoolbook"]);
const PADDING_TWIPS = 240;
const MAX_WANTED_CHARS = 45;
const DATE = /^\w+\.? \d{1,2}, \d{4}$/;

/** A date is written in narrow letters. */
const longestPiece = (text: string): number =>
  DATE.test(text) ? text.length * 0.9 : Math.max(1, ...(text.match(/\S+/g) ?? []).map((word) => word.length));

/** In twips: a table's width, and that of a wide letter in it. */
type TableRoom = { total: number; letter: number };

function roomOn({ paper, margins, font, sizePt }: CourtPageStyle): TableRoom {
  return {
    total: (PAPER_IN[paper][0] - margins.left - margins.right) * TWIPS_PER_IN,
    letter: ((LETTER_TWIPS * sizePt) / 12) * (BROAD_FACES.has(font) ? 1.12 : 1),
  };
}

/** By the given shares or by how much a column says, but never narrower than its longest word or a date. */
function columnWidths(
  rows: readonly (readonly string[])[],
  { total, letter }: TableRoom,
  given?: readonly number[],
): number[] {
  const columns = (rows[0] ?? []).map((_, column) => rows.map((row) => row[column] ?? ""));
  const words = columns.map((texts) => Math.max(...texts.map(longestPiece)));
  const longest = columns.map(([, ...texts]) => Math.max(0, ...texts.map((text) => text.length)));
  const shares =
    given?.length === words.length
      ? given
      : words.map((word, column) => Math.max(Math.min(longest[column] ?? 0, MAX_WANTED_CHARS), word + 2));
  const least = words.map((word) => Math.min(word * letter + PADDING_TWIPS, total / columns.length));
  const sum = (values: readonly number[]) => values.reduce((all, value) => all + value, 0);
  const spare = total - sum(least);
  const wanted = shares.map((share, column) => Math.max(0, (total * share) / sum(shares) - (least[column] ?? 0)));
  return least.map((floor, column) => Math.round(floor + (spare * (wanted[column] ?? 0)) / (sum(wanted) || 1)));
}

const FIGURE = /^[\s$€£()\d.,%–−-]*$/;

/** The columns that hold nothing but figures: they stand at the right, with their heads. One to be filled in by hand doesn't. */
export const figureColumns = ([, ...rows]: readonly (readonly string[])[]): boolean[] =>
  (rows[0] ?? []).map((_, column) => {
    const texts = rows.map((row) => row[column] ?? "");
    return texts.every((text) => FIGURE.test(text)) && texts.some((text) => /\d/.test(text));
  });

const textsOf = (table: Node): string[][] =>
  table.children.map((row) => row.children.map((cell) => cell.textBetween(0, cell.content.size, "\n", "\n")));

/** Whether it may stand on several pages: by a rough count of its lines, as the builder of the Word file makes it. */
export function isLongTable(table: Node, page: CourtPageStyle): boolean {
  const { paper, margins, sizePt } = page;
  const height = PAPER_IN[paper][1] * TWIPS_PER_IN;
  const widths = widthsOf(table, roomOn(page));
  const linesOf = (text: string, column: number) => {
    const room = Math.max(1, Math.floor(((widths[column] ?? 0) - PADDING_TWIPS) / (sizePt * 10)));
    return text.split("\n").reduce((sum, line) => sum + Math.max(1, Math.ceil(line.length / room)), 0);
  };
  const heights = textsOf(table).map((texts) => Math.max(...texts.map(linesOf)) * sizePt * 23 + 80);
  const total = heights.reduce((sum, each) => sum + each, 0);
  return total > 0.8 * (height - (margins.top + margins.bottom) * TWIPS_PER_IN);
}

const isSameRoom = (one: TableRoom, other: TableRoom) => one.total === other.total && one.letter === other.letter;

const known = new WeakMap<Node, { room: TableRoom; widths: number[] }>();

function widthsOf(table: Node, room: TableRoom): number[] {
  const last = known.get(table);
  if (last && isSameRoom(last.room, room)) return last.widths;
  const widths = columnWidths(textsOf(table), room, table.attrs.docxWidths ?? undefined);
  known.set(table, { room, widths });
  return widths;
}

function decorate(doc: Node, room: TableRoom): DecorationSet {
  const found: Decoration[] = [];
  doc.forEach((table, position) => {
    if (table.type.name !== "table") return;
    const widths = widthsOf(table, room);
    // A Word file says itself where each of its cells begins.
    const isFigure = table.attrs.unlined || table.attrs.look ? [] : figureColumns(textsOf(table));
    table.forEach((row, rowOffset, index) => {
      row.forEach((cell, offset, column) => {
        const start = position + 2 + rowOffset + offset;
        // A fixed table takes its columns from the first row that is shown; a blank head is not.
        const style = `width: ${((100 * (widths[column] ?? 0)) / room.total).toFixed(3)}%`;
        if (index < 2) found.push(Decoration.node(start, start + cell.nodeSize, { style }));
        if (isFigure[column]) found.push(Decoration.node(start, start + cell.nodeSize, { class: "tde-figures" }));
      });
    });
  });
  return found.length > 0 ? DecorationSet.create(doc, found) : DecorationSet.empty;
}

export const TableColumns = Extension.create<{ page: CourtPageStyle | null }>({
  name: "tableColumns",
  addOptions: () => ({ page: null }),
  addProseMirrorPlugins() {
    const { page } = this.options;
    const room = page ? roomOn(page) : { total: LETTER_TEXT_TWIPS, letter: LETTER_TWIPS };
    return [
      new Plugin<DecorationSet>({
        key: new PluginKey("tableColumns"),
        state: {
          init: (_config, { doc }) => decorate(doc, room),
          apply: (transaction, before) => (transaction.docChanged ? decorate(transaction.doc, room) : before),
        },
        props: {
          decorations(state) {
            return this.getState(state);
          },
        },
      }),
    ];
  },
});
