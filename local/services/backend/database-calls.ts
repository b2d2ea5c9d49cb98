/** Answers what a query or mutation asks of `ctx.db` and `ctx.scheduler`. */
import { getDocumentSize, type JSONValue, jsonToConvex, type Value } from "convex/values";
import type { Document } from "./indexes";
import { collect, type PageRequest, type Query, readPage, stream } from "./queries";
import type { Reads } from "./reads";
import { parseDocument, type Records } from "./records";
import { SCHEDULED, type Schema } from "./schema";
import { findFault } from "./validation";

/**
 * 1,048,576 bytes. A row of exactly this size is still accepted.
 */
const MAX_DOCUMENT_BYTES = 1 << 20;

/** End cursors of the pages a query gave, so that it gives the same pages when it runs again. */
export type Journal = string[];

export type DatabaseAccess = {
  records: Records;
  schema: Schema;
  reads: Reads;
  mayWrite: boolean;
  now: number;
  /** From the run before, if there was one. */
  journal: Journal;
  /** On whose account a function runs that is scheduled here. */
  owner: string;
};

type Answer = (args: Record<string, unknown>) => string;

/**
 * Serves one run of a function: operations arrive by name and are answered with JSON text. The
 * open streams and the new journal live in this closure and start empty, so each run needs its
 * own; a reused one would look up the old journal at the wrong positions.
 */
export function createDatabaseCalls(access: DatabaseAccess) {
  const { records, reads, now } = access;
  const streams = new Map<number, Generator<string>>();
  const journal: Journal = [];
  const rows = createRows(access);

  const reading: Record<string, Answer> = {
    "1.0/get": ({ id, table }) => {
      requireReadable(rows.tableOf(id, table));
      // Noted before the row is looked up, so an id without a document counts as something the
      // function has read, too.
      reads.addId(id as string);
      const text = records.readText(id as string);
      if (text !== undefined) reads.usage.read(text);
      return text ?? "null";
    },
    "1.0/db/normalizeId": ({ table, idString }) =>
      JSON.stringify({ id: records.ids.tableOf(idString as string) === table ? idString : null }),
    "1.0/queryStream": ({ query }) => {
      requireReadable(tableOfQuery(query as Query));
      // Streams stay in the map after their cleanup, so the size only grows and no number is given
      // twice: the first is 1, the next 2.
      const queryId = streams.size + 1;
      streams.set(queryId, stream(records, reads, query as Query));
      return JSON.stringify({ queryId });
    },
    "1.0/queryStreamNext": ({ queryId }) => {
      const next = streams.get(queryId as number)?.next();
      // A number that was never given out is answered like a stream that has ended.
      return next && !next.done ? `{"value":${next.value},"done":false}` : `{"value":null,"done":true}`;
    },
    "1.0/queryCleanup": ({ queryId }) => {
      streams.get(queryId as number)?.return(undefined);
      return "null";
    },
    "1.0/queryPage": (args) => {
      const request = args as PageRequest;
      requireReadable(tableOfQuery(request.query));
      // An end that the caller names comes first. Otherwise the run before decides by position:
      // for the second page `journal` holds one cursor, so `access.journal[1]` is taken. Without
      // either, the page ends where its size says. The new cursor is pushed only after this, and
      // also when the caller named the end, or later positions would shift.
      const endCursor = request.endCursor ?? access.journal[journal.length] ?? null;
      const { page, ...rest } = readPage(records, reads, { ...request, endCursor });
      journal.push(rest.continueCursor);
      // The rows are JSON text already and are joined as they are. From the rest, such as
      // `{"continueCursor":"c","isDone":true}`, the opening brace is cut so that it continues the
      // object begun here.
      return `{"page":[${page.join(",")}],${JSON.stringify(rest).slice(1)}`;
    },
  };

  const writing: Record<string, Answer> = {
    "1.0/insert": ({ table, value }) => {
      const _id = rows.insert(table as string, jsonToConvex(value as JSONValue) as Record<string, Value>);
      return JSON.stringify({ _id });
    },
    "1.0/shallowMerge": ({ id, table, value }) => {
      // A field marked for removal becomes undefined here, which then covers its old value in the
      // spread below.
      const changes = Object.entries(value as Record<string, JSONValue>).map(([field, json]) => [
        field,
        isRemoval(json) ? undefined : jsonToConvex(json),
      ]);
      rows.change(id, table, (before) => ({ ...before, ...Object.fromEntries(changes) }));
      return "null";
    },
    "1.0/replace": ({ id, table, value }) => {
      const fields = jsonToConvex(value as JSONValue) as Record<string, Value>;
      // The given fields come last on purpose of the check in `change`: a different id or creation
      // time among them gets through to there and is refused.
      rows.change(id, table, ({ _id, _creationTime }) => ({ _id, _creationTime, ...fields }));
      return "null";
    },
    "1.0/remove": ({ id, table }) => {
      rows.change(id, table, () => undefined);
      return "null";
    },
    "1.0/schedule": ({ name, args, ts }) => {
      reads.usage.schedule();
      // `ts` is in seconds, the backend counts milliseconds. A time that has passed becomes now:
      // with `now` at 10,000, a `ts` of 5 gives 10,000 and a `ts` of 12 gives 12,000.
      const scheduledTime = Math.max((ts as number) * 1000, now);
      return JSON.stringify(
        rows.insert(SCHEDULED, {
          name: name as string,
          args: [jsonToConvex(args as JSONValue)],
          scheduledTime,
          owner: access.owner,
          state: { kind: "pending" },
        }),
      );
    },
    "1.0/cancel_job": ({ id }) => {
      const job = records.read(id as string);
      const isPending = (job?.state as { kind?: string } | undefined)?.kind === "pending";
      // A call that has begun, has ended or no longer exists is left as it is, without an error.
      if (isPending)
        rows.change(id, SCHEDULED, (before) => ({ ...before, state: { kind: "canceled" }, completedTime: now }));
      return "null";
    },
  };

  return {
    rows,
    journal,
    // Gives all rows in one step, as documents instead of JSON text, under the same rule about
    // readable tables as the streams.
    collect(query: Query): Document[] {
      requireReadable(tableOfQuery(query));
      return collect(records, reads, query);
    },
    answer(operation: string, args: Record<string, unknown>): string {
      // Writing operations are looked up only for functions that may write. For a query they count
      // as not found, and the error names that reason.
      const answer = reading[operation] ?? (access.mayWrite ? writing[operation] : undefined);
      if (answer) return answer(args);
      throw new Error(
        operation in writing ? "A query cannot write." : `This backend does not offer "${operation}" here.`,
      );
    },
  };
}

export type Rows = ReturnType<typeof createRows>;

/** Writes of single rows, each checked against the schema. */
export function createRows({
  records,
  schema,
  now,
  reads,
}: Pick<DatabaseAccess, "records" | "schema" | "now"> & Partial<Pick<DatabaseAccess, "reads">>) {
  // The id itself tells its table. An expected table is compared only if the caller gave one as
  // text.
  function tableOf(id: unknown, expected?: unknown): string {
    const table = typeof id === "string" ? records.ids.tableOf(id) : undefined;
    if (table === undefined) throw new Error(`"${id}" is not the id of a document.`);
    if (typeof expected === "string" && expected !== table) {
      throw new Error(`"${id}" is the id of a document in "${table}", not in "${expected}".`);
    }
    return table;
  }

  /** Answers its size. */
  function check(table: string, { _id, _creationTime, ...fields }: Document): number {
    // A table without a form in the schema takes any fields, but the size limit still holds. The
    // id and the creation time are no declared fields, so they are kept from the form and yet
    // counted in the size.
    const form = schema.rows.get(table);
    const fault = form && findFault(records.ids, form, fields);
    if (fault) throw new Error(`The row does not fit the table "${table}". ${fault}`);
    const bytes = getDocumentSize({ _id, _creationTime, ...(fields as Record<string, Value>) });
    if (bytes > MAX_DOCUMENT_BYTES) {
      throw new Error(`A row of "${table}" may hold ${MAX_DOCUMENT_BYTES} bytes, this one has ${bytes}.`);
    }
    return bytes;
  }

  return {
    tableOf,
    insert(table: string, fields: Record<string, Value>): string {
      const given = ["_id", "_creationTime"].find((field) => field in fields);
      if (given) throw new Error(`The field "${given}" is set by the backend.`);
      const _id = records.ids.create(table);
      const document: Document = { ...fields, _id, _creationTime: records.nextCreationTime(now) };
      // Checked before anything is written, so a refused row never reaches the records.
      const bytes = check(table, document);
      reads?.usage.write(bytes);
      records.write(_id, undefined, document);
      return _id;
    },
    // Reads a row, lets `change` make the new one and writes it; undefined removes the row.
    // `change` must return a new object and leave `before` alone, since that is compared
    // afterwards and handed on as the old row.
    change(id: unknown, expectedTable: unknown, change: (before: Document) => Document | undefined): void {
      const table = tableOf(id, expectedTable);
      const text = records.readText(id as string);
      if (text === undefined) throw new Error(`There is no document "${id}" in "${table}" any more.`);
      reads?.usage.read(text);
      const before = parseDocument(text);
      const after = change(before);
      if (after && (after._id !== before._id || after._creationTime !== before._creationTime)) {
        throw new Error("The id and the creation time of a document cannot change.");
      }
      // A removal has nothing to check and counts as 0 bytes written, though the old text has been
      // counted as read.
      const bytes = after ? check(table, after) : 0;
      reads?.usage.write(bytes);
      records.write(before._id, before, after);
    },
  };
}

function tableOfQuery({ source }: Query): string {
  // An index is named with its table in front: "notes.by_book" belongs to "notes".
  return source.type === "FullTableScan" ? source.tableName : (source.indexName.split(".")[0] ?? "");
}

/** Functions may look at scheduled calls; the backend's other tables are its own. */
function requireReadable(table: string): void {
  if (table.startsWith("_") && table !== SCHEDULED) throw new Error(`The table "${table}" cannot be read.`);
}

function isRemoval(json: JSONValue): boolean {
  // Null has to be ruled out first, because its type is "object" too and `in` would throw on it.
  return typeof json === "object" && json !== null && "$undefined" in json;
}
