/**
 * What people's apps may call to change something. Many rows are read together, and a server reads only so much at once:
 * a few endless texts, whoever sent them, would close a list to everybody. So none comes in.
 */
import { mutation as anyMutation } from "../_generated/server";
import { invalid } from "./errors";

/** For names, places of files and all else that stands on a line; hardly a disk has longer paths. */
const LINE = 1_024;
/** For what may be longer than a line. */
const LINES = 4_096;
/** For what people write or paste, such as a long mail. */
const TEXT = 20_000;
/** For a word on something else, of which lists show many. */
const REMARK = 5_000;
/** For lists of plain texts, such as somebody's other names, which are kept in one row. */
const LIST = 50_000;
/** By which a folder on disk is known again. Each matter keeps them, and all of a firm's are read at once. */
const SHORT_LISTS = new Map([["anchors", LINE]]);
/** For all of one call, where a list has many entries. */
const CALL = 500_000;

const MOST = new Map([
  ...sized(
    TEXT,
    "ask description detail details disclaimer errorMessage text note notes knowledgeNote match snippet oldTextExcerpt " +
      "positionText raw",
  ),
  ...sized(LINES, "title url sourceUrl website web value display certificateText userAgent fromSourcePath"),
  ...sized(REMARK, "caveat comment reason matterNotes conflictResolution roleConflictReason providedAuthorities"),
]);
function sized(most: number, fields: string) {
  return fields.split(" ").map((field) => [field, most] as const);
}
/** Chats, papers, playbooks and notes: each says itself how long it may be, and is read with that in mind. */
const WITH_OWN_LIMIT = new Set(["content", "toolEvents", "markdown", "spec", "steps", "seen", "seenTexts"]);

export const mutation = ((definition: { handler: (ctx: unknown, args: object) => unknown }) =>
  anyMutation({
    ...definition,
    handler: (ctx: unknown, args: object) => {
      refuseEndless(args);
      return definition.handler(ctx, args);
    },
  } as never)) as typeof anyMutation;

/** For texts that come in by other ways than `mutation`. Their limits go by the names of the fields. */
export function refuseEndless(args: object): void {
  if (lengthOf(args) > CALL) invalid("This is too much at once. Save it in parts.");
}

/** For texts in rows of which a whole firm's are read at once, such as its matters and dates. */
export function refuseLongRemark(text = ""): void {
  if (text.length > REMARK) refuseLong(REMARK);
}

/** How much text it has, ids aside. Refuses what is too long for its field. */
function lengthOf(value: unknown, field = ""): number {
  if (WITH_OWN_LIMIT.has(field)) return 0;
  const most = MOST.get(field) ?? LINE;
  if (typeof value === "string" && value.length > most) return refuseLong(most);
  if (typeof value === "string") return field.endsWith("Ids") ? 0 : value.length;
  if (typeof value !== "object" || !value || value instanceof ArrayBuffer) return 0;
  const isList = Array.isArray(value);
  const length = Object.entries(value).reduce((sum, [key, part]) => sum + lengthOf(part, isList ? field : key), 0);
  const mostInList = SHORT_LISTS.get(field) ?? LIST;
  return isList && typeof value[0] === "string" && length > mostInList ? refuseLong(mostInList) : length;
}

const refuseLong = (most: number) =>
  invalid(`This is too long: at most ${most.toLocaleString("en")} characters fit here.`);
