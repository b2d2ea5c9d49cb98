/** Reads lists of what people have written, as many rows as one answer has room for: long texts never close a list. */
import { getDocumentSize } from "convex/values";

/** A hosted server allows 8 MB for an answer. */
export const WHOLE_ANSWER = 7_000_000;

/** Some answers hold two such lists. */
const HALF_ANSWER = WHOLE_ANSWER / 2;

export type RowReader = ReturnType<typeof createRowReader>;

/** All lists that are asked of one reader share its room, so the one that matters most comes first. */
export function createRowReader(bytes = HALF_ANSWER) {
  let room = bytes;
  /** One by one, for whoever may stop early. */
  async function* each<Row extends object>(rows: AsyncIterable<Row>): AsyncGenerator<Row, void> {
    if (room <= 0) return;
    for await (const row of rows) {
      room -= getDocumentSize(row as never);
      yield row;
      if (room <= 0) return;
    }
  }
  const read = async <Row extends object>(
    rows: AsyncIterable<Row>,
    most = Number.POSITIVE_INFINITY,
  ): Promise<Row[]> => {
    const found: Row[] = [];
    if (most <= 0) return found;
    for await (const row of each(rows)) {
      found.push(row);
      if (found.length >= most) break;
    }
    return found;
  };
  return Object.assign(read, { each, isFull: () => room <= 0 });
}

export type MayGoOn<Row> = Row & { goesOn?: true };

/** Tells on the last row of an answer, which has no other place for it, that there are more than could be read. */
export const withGoesOn = <Row extends object>(rows: Row[], goesOn: boolean): MayGoOn<Row>[] =>
  rows.map((row, place) => (goesOn && place === rows.length - 1 ? { ...row, goesOn } : row));
