/** Record ids: three characters for the table, then random ones; lower-case letters and digits only. */
import { randomBytes } from "node:crypto";

const ALPHABET = "0123456789abcdefghjkmnpqrstvwxyz";
const TABLE_LENGTH = 3;
const ID_LENGTH = 32;
const ID_FORM = new RegExp(`^[${ALPHABET}]{${ID_LENGTH}}$`);

export type Ids = {
  create(table: string): string;
  /** The table an id belongs to, or undefined when it is none of this store's ids. */
  tableOf(id: string): string | undefined;
};

export function createIds(tableNumbers: Map<string, number>): Ids {
  const marks = new Map([...tableNumbers].map(([table, number]) => [table, tableMark(number)]));
  const tables = new Map([...marks].map(([table, mark]) => [mark, table]));
  return {
    create(table) {
      const mark = marks.get(table);
      if (mark === undefined) throw new Error(`There is no table "${table}" in the schema.`);
      let id = mark;
      for (const byte of randomBytes(ID_LENGTH - TABLE_LENGTH)) id += ALPHABET[byte & 31];
      return id;
    },
    tableOf: (id) => (ID_FORM.test(id) ? tables.get(id.slice(0, TABLE_LENGTH)) : undefined),
  };
}

function tableMark(number: number): string {
  return [10, 5, 0].map((shift) => ALPHABET[(number >> shift) & 31]).join("");
}
