/** Runs the queries of `ctx.db.query(…)` over the indexes: streams and pages. */
import type { JSONValue } from "convex/values";
import { compileFilter, literal } from "./filters";
import { encodeKey, isWithin, justAfter, type KeyRange, rangeOf } from "./index-keys";
import { type Document, type Index, idOfKey } from "./indexes";
import { sizeOf } from "./limits";
import type { Reads } from "./reads";
import { parseDocument, type Records } from "./records";
import { type SearchFilter, search } from "./search";

type Order = "asc" | "desc";

/**
 * Conditions come in the order of the index's fields: first any number of Eq, then bounds that all
 * concern the next field.
 */
type RangeExpression = { type: "Eq" | "Gt" | "Gte" | "Lt" | "Lte"; fieldPath: string; value: JSONValue };

type Source =
  | { type: "FullTableScan"; tableName: string; order: Order | null }
  | { type: "IndexRange"; indexName: string; range: RangeExpression[]; order: Order | null }
  | { type: "Search"; indexName: string; filters: SearchFilter[] };

/**
 * The order of operators matters to a stream: a limit of 3 before a filter may leave fewer than 3
 * rows, after it the filter runs until 3 have matched.
 */
export type Query = { source: Source; operators: ({ filter: JSONValue } | { limit: number })[] };

/**
 * Without an endCursor the page ends by its size or by the two maximums; with one, it ends there
 * whatever they say. The maximums count rows looked at, including those a filter rejects.
 */
export type PageRequest = {
  query: Query;
  cursor: string | null;
  endCursor: string | null;
  pageSize: number;
  maximumRowsRead: number | null;
  maximumBytesRead?: number | null;
};

export type Page = {
  /** The documents as JSON texts. */
  page: string[];
  isDone: boolean;
  continueCursor: string;
  splitCursor: string | null;
  pageStatus: "SplitRequired" | "SplitRecommended" | null;
};

type Row = { key: string; text: string };

/** Rows in order, within the part of the key space that is still wanted. */
type Rows = { order: Order; range: KeyRange; read(range: KeyRange): Iterable<Row> };

export const collect = (records: Records, reads: Reads, query: Query): Document[] =>
  [...stream(records, reads, query)].map(parseDocument);

/**
 * Each operator wraps the rows of the one before, and nothing is read until the caller asks for a
 * row. A caller who stops early therefore also ends the reading below.
 */
export function* stream(records: Records, reads: Reads, query: Query): Generator<string> {
  const rows = open(records, reads, query.source);
  let found: Iterable<Row> = rows.read(rows.range);
  for (const operator of query.operators) {
    found = "limit" in operator ? take(found, operator.limit) : matching(found, operator.filter);
  }
  for (const { text } of found) yield text;
}

const START_CURSOR = "start";
const END_CURSOR = "end";

export function readPage(records: Records, reads: Reads, request: PageRequest): Page {
  const { query, cursor, endCursor, pageSize } = request;
  const mostRows = request.maximumRowsRead ?? Infinity;
  const mostBytes = request.maximumBytesRead ?? Infinity;
  const rows = open(records, reads, query.source);
  const cursors = createCursors(query);
  // Only filters are taken from the operators; a limit has no effect on a page.
  const tests = query.operators.flatMap((operator) => ("filter" in operator ? [compileFilter(operator.filter)] : []));
  const wanted = cursors.between(rows, cursor, endCursor);

  const page: string[] = [];
  const keys: string[] = [];
  let hasMore = false;
  let isCut = false;
  let bytes = 0;
  for (const { key, text } of rows.read(wanted)) {
    // A page with a fixed end holds whatever lies before it: so pages side by side neither lose nor repeat a row.
    hasMore = endCursor === null && (isCut || page.length >= pageSize);
    // The page ends only when a further row turns up. With 5 rows and a page size of 5 the loop
    // runs out by itself, and the page is reported as the last.
    if (hasMore) break;
    // Noted before the filters run, so that the next page starts after rejected rows too instead
    // of reading them again.
    keys.push(key);
    if (tests.length === 0 || tests.every((test) => test(parseDocument(text)))) page.push(text);
    if (mostBytes < Infinity) bytes += sizeOf(text);
    // Tested after the row is taken, so even a very small maximum lets one row through and the
    // cursor moves on.
    isCut = keys.length >= mostRows || bytes >= mostBytes;
  }
  const continueCursor = endCursor ?? (hasMore ? cursors.at(keys.at(-1), cursor) : END_CURSOR);
  // The split falls on the middle row looked at: of 5 keys the one at position 2, of 2 keys the
  // first. SplitRequired means that a maximum stopped the page before it was full.
  return {
    page,
    isDone: continueCursor === END_CURSOR,
    continueCursor,
    splitCursor: keys.length > 1 ? cursors.at(keys[(keys.length - 1) >> 1], cursor) : null,
    pageStatus: hasMore && page.length < pageSize ? "SplitRequired" : null,
  };
}

function* take(rows: Iterable<Row>, limit: number): Generator<Row> {
  let count = 0;
  // Returns before asking for a row, so a limit of zero reads nothing. The loop below likewise
  // stops without fetching one row too many.
  if (limit === 0) return;
  for (const row of rows) {
    yield row;
    if (++count >= limit) return;
  }
}

function* matching(rows: Iterable<Row>, filter: JSONValue): Generator<Row> {
  const matches = compileFilter(filter);
  for (const row of rows) if (matches(parseDocument(row.text))) yield row;
}

/**
 * Brings scans, index ranges and searches into one form, so that streams and pages need not tell
 * them apart. A search is run right here, and its result is only narrowed when read; the other two
 * read row by row.
 */
function open(records: Records, reads: Reads, source: Source): Rows {
  if (source.type === "Search") {
    const [table = "", name = ""] = source.indexName.split(".");
    const found = search(records, reads, table, name, source.filters);
    return {
      order: "asc",
      range: rangeOf(""),
      read: (range) => found.filter(({ key }) => isWithin(key, range)),
    };
  }
  const isScan = source.type === "FullTableScan";
  const [table = "", name = ""] = isScan ? [source.tableName, "by_creation_time"] : source.indexName.split(".");
  const index = records.indexes.find(table, name);
  const order = source.order ?? "asc";
  return {
    order,
    range: isScan ? rangeOf("") : toKeyRange(index, source.range),
    read: (range) => readRows(records, reads, index, range, order),
  };
}

/** Records as read only what was really looked at: whoever takes the first row does not follow the rest. */
function* readRows(records: Records, reads: Reads, index: Index, range: KeyRange, order: Order): Generator<Row> {
  // Starts empty at the end where reading begins. The same object is widened below as rows are
  // passed, after it has been handed to addRange.
  const seen = order === "asc" ? { low: range.low, high: range.low } : { low: range.high, high: range.high };
  reads.addRange(index, seen);
  for (const key of index.keys(range, order)) {
    if (order === "asc") seen.high = justAfter(key);
    else seen.low = key;
    // The reader may have removed the row since it began.
    const text = records.readText(idOfKey(key));
    if (text === undefined) continue;
    reads.usage.read(text);
    yield { key, text };
  }
  // Reached only when the rows have run out. The gap beyond the last row was then looked at too,
  // so a row added there later concerns this reader; one who stops early never gets here.
  seen.low = range.low;
  seen.high = range.high;
}

/**
 * Eq conditions lengthen the prefix, and bounds then narrow what lies under it. With fields "chat"
 * and "at", the conditions chat = "a", at > 5 and at < 9 give a range from above all keys that
 * begin with ("a", 5) up to, without, the key of ("a", 9).
 */
function toKeyRange(index: Index, expressions: RangeExpression[]): KeyRange {
  let prefix = "";
  let position = 0;
  let bounds: KeyRange | undefined;
  let boundField = "";
  for (const { type, fieldPath, value } of expressions) {
    const expected = bounds ? boundField : index.fields[position];
    if (fieldPath !== expected || (bounds && type === "Eq")) {
      throw new Error(`The index "${index.name}" expects a condition on "${expected}", not "${type} ${fieldPath}".`);
    }
    const key = prefix + encodeKey([literal(value)]);
    if (type === "Eq") {
      prefix = key;
      position += 1;
      continue;
    }
    boundField = fieldPath;
    // Starts with everything under the prefix, so a side without a condition stays open but never
    // leaves the prefix.
    bounds ??= rangeOf(prefix);
    // Real keys go on after this value with further fields. Starting at the bare key would let in
    // the rows equal to it, so Gt starts above all that begin with it, and Lte ends there.
    if (type === "Gt") bounds.low = rangeOf(key).high;
    else if (type === "Gte") bounds.low = key;
    else if (type === "Lt") bounds.high = key;
    else bounds.high = rangeOf(key).high;
  }
  return bounds ?? rangeOf(prefix);
}

/** A cursor names the row it stands at and the query it belongs to. */
function createCursors(query: Query) {
  // Covers source, order and operators as written, so a cursor is refused as soon as any of them
  // differs.
  const mark = fingerprint(JSON.stringify(query));

  function keyOf(cursor: string): string {
    const [owner, key] = readCursor(cursor);
    if (owner !== mark || key === undefined) throw new InvalidCursor();
    return key;
  }

  return {
    // Without a key no row was looked at, so the reader stays where it was: at the cursor it came
    // with, or at the start.
    at: (key: string | undefined, otherwise: string | null): string =>
      key === undefined ? (otherwise ?? START_CURSOR) : Buffer.from(JSON.stringify([mark, key])).toString("base64url"),
    between({ range, order }: Rows, cursor: string | null, endCursor: string | null): KeyRange {
      if (cursor === END_CURSOR) return { low: range.high, high: range.high };
      const after = cursor === null || cursor === START_CURSOR ? undefined : keyOf(cursor);
      const until = endCursor === null || endCursor === END_CURSOR ? undefined : keyOf(endCursor);
      // A page excludes the row of its first cursor and includes that of its last. Ranges leave
      // out their high end, so ascending needs justAfter on both sides and descending on neither.
      // If a page ends at row b, the next one ascending begins right after b.
      const wanted =
        order === "asc"
          ? { low: after && justAfter(after), high: until && justAfter(until) }
          : { low: until, high: after };
      // Cursors come from outside: they never widen what the query itself may read.
      const low = wanted.low && wanted.low > range.low ? wanted.low : range.low;
      const high = wanted.high !== undefined && wanted.high < range.high ? wanted.high : range.high;
      return { low, high };
    },
  };
}

/**
 * Text that cannot be decoded gives an empty list, which keyOf turns into InvalidCursor like a
 * cursor of another query.
 */
function readCursor(cursor: string): [owner?: string, key?: string] {
  try {
    const parts: unknown = JSON.parse(Buffer.from(cursor, "base64url").toString());
    return Array.isArray(parts) && parts.every((part) => typeof part === "string") ? [parts[0], parts[1]] : [];
  } catch {
    return [];
  }
}

/**
 * The XOR brings the number back to 32 bits at each step, and the final shift makes it unsigned:
 * "a" gives 177604 before it is written in base 36. Two texts may share a result, so it tells
 * queries apart but proves nothing.
 */
function fingerprint(text: string): string {
  let hash = 5381;
  for (let at = 0; at < text.length; at++) hash = (hash * 33) ^ text.charCodeAt(at);
  return (hash >>> 0).toString(36);
}

/** Clients start over at the first page when they see this. */
export class InvalidCursor extends Error {
  readonly data = { isConvexSystemError: true, paginationError: "InvalidCursor" };
  constructor() {
    super("InvalidCursor: this cursor belongs to another query or to data that has changed since.");
  }
}
