/** What the style of a Word file's table says of its cells: their room, and how the first row or column looks. */
import { attributeOf, childOf, type XmlElement } from "../xml";
import type { Numbering } from "./word-numbering";
import { type Looks, readLooks } from "./word-shown";
import type { Reading, WordStyles } from "./word-styles";

type LookOfTable = {
  /** Between the cells' edges and their text, from the top clockwise, in points; none for the usual one. */
  room: number[] | undefined;
  looksAt: (row: number, column: number, columns: number) => Looks;
};

const SIDES = ["top", "right", "bottom", "left"];
const USUAL_ROOM = [0, 5.4, 0, 5.4];

export function readTableLooks(xml: string, styles: WordStyles, numbering: Numbering) {
  const known = new Map<string, Looks>();
  return (properties: XmlElement | undefined, rows: number): LookOfTable => {
    const style = attributeOf(xml, childOf(properties, "w:tblStyle"), "w:val") ?? "";
    const plain = styles.inTable(style);
    const placesOf = stylePlaces(xml, childOf(properties, "w:tblLook"), rows);
    const own = childOf(properties, "w:tblCellMar");
    const room = SIDES.map((side, index) => {
      const read: Reading<number> = (from, margins) => {
        const twips = attributeOf(from, childOf(margins, `w:${side}`), "w:w");
        return twips === undefined ? undefined : Number(twips) / 20;
      };
      return (own && read(xml, own)) ?? plain.first("", "w:tblPr", "w:tblCellMar", read) ?? USUAL_ROOM[index] ?? 0;
    });
    return {
      room: room.join() === USUAL_ROOM.join() ? undefined : room,
      looksAt(row, column, columns) {
        const places = placesOf(row, column, columns);
        const key = [style, ...places].join();
        const looks = known.get(key) ?? readLooks(xml, styles.inTable(style, places), numbering, styles);
        known.set(key, looks);
        return looks;
      },
    };
  };
}

/** The places that the table wants set apart, as its style names them, the most important first. */
function stylePlaces(xml: string, look: XmlElement | undefined, rows: number) {
  const bits = Number.parseInt(attributeOf(xml, look, "w:val") ?? "0", 16);
  const says = (name: string, bit: number) => {
    const own = attributeOf(xml, look, `w:${name}`);
    return own === undefined ? (bits & bit) > 0 : /^(?:1|true|on)$/.test(own);
  };
  const [head, foot] = [says("firstRow", 0x20), says("lastRow", 0x40)];
  const [first, last] = [says("firstColumn", 0x80), says("lastColumn", 0x100)];
  const [rowBands, columnBands] = [!says("noHBand", 0x200), !says("noVBand", 0x400)];
  /** Every other one is set apart, counted behind the first where that has a look of its own. */
  const band = (place: number, hasFirst: boolean) => ((place + Number(hasFirst)) % 2 === 0 ? 1 : 2);
  return (row: number, column: number, columns: number): string[] => {
    const isHead = head && row === 0;
    const isFoot = foot && row === rows - 1;
    return [
      ...(last && column === columns - 1 ? ["lastCol"] : []),
      ...(first && column === 0 ? ["firstCol"] : []),
      ...(isFoot ? ["lastRow"] : []),
      ...(isHead ? ["firstRow"] : []),
      ...(rowBands && !isHead && !isFoot ? [`band${band(row, head)}Horz`] : []),
      ...(columnBands ? [`band${band(column, first)}Vert`] : []),
    ];
  };
}
