/** How the entries of an activity ledger are worded. */
import { SAY, type Say } from "../../../shared/edition-words";
import { formatSize, fullStamp, relativeTime } from "../../kit";
import { SENTENCES } from "./action-sentences";
import { type EntryMetadata, flag, number, spaced, text } from "./entry-metadata";

/** What was done, in the past tense, without the actor. */
export function describeAction(action: string, metadata: EntryMetadata = {}, say: Say = SAY.firm): string {
  // The own-property check keeps an action such as "constructor" from finding a function that
  // every object inherits, which would then be called as if it were a sentence.
  const sentence = Object.hasOwn(SENTENCES, action) ? SENTENCES[action] : undefined;
  if (sentence === undefined) return action.replaceAll(/[._]/g, " ");
  // A fixed sentence is put through the edition's wording here; one that depends on metadata is a
  // function and gets "say" to apply itself.
  return typeof sentence === "string" ? say(sentence) : sentence(metadata, say);
}

/** The name of what the entry is about. */
export function activityObject(action: string, metadata: EntryMetadata = {}): string | undefined {
  if (action.startsWith("doc.")) return text(metadata, "filename");
  if (/^(?:matter_)?party\./.test(action)) {
    // The fallbacks apply only to a missing or non-string field. An empty partyName ends the
    // search, and the sentence is then left whole.
    return text(metadata, "partyName") ?? text(metadata, "name") ?? text(metadata, "mergedName");
  }
  return action === "chat.create" ? text(metadata, "title") : undefined;
}

/** The stamp at the end of an entry. */
export function activityKind(action: string, say: Say = SAY.firm): string {
  // The first match wins, so the narrow "doc." checks must stay above the general one. Moved below
  // it, "doc.generated.revised" would be stamped File instead of Draft.
  if (action.startsWith("doc.generated")) return "Draft";
  if (/^doc\.(?:privilege_confirm$|dedup_resolve$|ocr)/.test(action)) return "Review";
  if (action.startsWith("doc.")) return "File";
  if (action.startsWith("chat.")) return "Chat";
  if (action.startsWith("matter.setup") || action === "confirm") return "Setup";
  if (/^(?:matter_)?party\./.test(action)) return "People";
  if (/^(?:matter_team|matter_guest|member)\./.test(action)) return "Team";
  if (action.startsWith("matter.memory")) return "Note";
  if (action.startsWith("auth.")) return "Account";
  // "Legal department" would leave the sentence before it no room.
  if (action.startsWith("firm.")) return say === SAY.in_house ? "Department" : "Firm";
  return "Matter";
}

/** What the object of an entry is called in its details. */
export const activityObjectLabel = (kind: string): string => ({ Chat: "Chat", People: "Person" })[kind] ?? "Document";

/** Parts a sentence at the name of what it is about, so that the name can be a link. */
export function splitAroundObject(
  sentence: string,
  name: string | undefined,
): { before: string; object?: string; after: string } {
  // The first occurrence is taken. In "opened Lease.pdf twice" the name starts at 7 and is 9 long,
  // so the rest begins at 16; the three parts joined give the sentence back.
  const start = name ? sentence.indexOf(name) : -1;
  if (!name || start === -1) return { before: sentence, after: "" };
  return { before: sentence.slice(0, start), object: name, after: sentence.slice(start + name.length) };
}

/** Above the entries of one day. */
export function dayLabel(time: number, now = Date.now()): string {
  const [day, today] = [new Date(time), new Date(now)];
  // Day 0 of a month rolls back to the last day of the month before, so 1 January gives 31
  // December. Going by calendar days instead of subtracting 24 hours also holds when the clocks
  // change.
  const yesterday = new Date(today.getFullYear(), today.getMonth(), today.getDate() - 1);
  if (day.toDateString() === today.toDateString()) return "Today";
  if (day.toDateString() === yesterday.toDateString()) return "Yesterday";
  // An undefined option leaves the year out, so it appears only for entries from another year.
  const year = day.getFullYear() === today.getFullYear() ? undefined : "numeric";
  return day.toLocaleDateString(undefined, { month: "short", day: "numeric", year });
}

/** What else the entry keeps, for whoever looks closer. */
export function activityFacts(
  action: string,
  metadata: EntryMetadata = {},
  say: Say = SAY.firm,
): [label: string, value: string][] {
  // A "documents" of 0 does not fall through to "count"; it is dropped further down, where zero
  // counts as nothing to show.
  const documents = number(metadata, "documents") ?? number(metadata, "count");
  const facts: [label: string, value: string | undefined][] = [
    ["Version", versionStep(number(metadata, "versionNumber"))],
    ["Size", sizeText(number(metadata, "sizeBytes"))],
    ["Type", text(metadata, "fileType")],
    ["Role", say(spaced(metadata, "role") ?? "")],
    ["Was", say(spaced(metadata, "fromRole") ?? "")],
    ["Reason", text(metadata, "roleConflictReason")],
    ["Privilege", spaced(metadata, "flag")],
    ["Authorship", say(spaced(metadata, "provenance") ?? "")],
    ["Decision", spaced(metadata, "decision")],
    ["Documents", documents ? String(documents) : undefined],
    ["Hits", action.includes("conflict") ? number(metadata, "hitCount")?.toString() : undefined],
    ["Via", metadata.via === "setup_confirm" ? "matter setup" : undefined],
    ["Bulk", flag(metadata, "bulk") ? "yes" : undefined],
  ];
  // Drops what is undefined or empty and keeps the order above. Zero hits survive, because they
  // are already the text "0", so a conflict check that found nothing still says so.
  return facts.filter((fact): fact is [string, string] => Boolean(fact[1]));
}

/**
 * "code" marks a value to be set in monospace, as the record line is.
 */
type DetailFact = { k: string; v: string; code?: true };

/** All that an open entry shows. */
export function activityDetailFacts(
  entry: {
    id: string;
    action: string;
    timestamp: number;
    metadata?: EntryMetadata;
    actorName: string;
  },
  say: Say = SAY.firm,
): DetailFact[] {
  const { id, action, timestamp, metadata } = entry;
  // Without a name there is no row for the object. Its label needs no edition, since only the Chat
  // and People stamps change it and these are the same in both.
  const object = activityObject(action, metadata);
  return [
    { k: "When", v: `${fullStamp(timestamp)} · ${relativeTime(timestamp)}` },
    { k: "By", v: entry.actorName },
    ...(object ? [{ k: activityObjectLabel(activityKind(action)), v: object }] : []),
    { k: "Change", v: describeAction(action, metadata, say) },
    ...activityFacts(action, metadata, say).map(([k, v]) => ({ k, v })),
    { k: "Record", v: `${action} · ${id.slice(0, 4)}…${id.slice(-4)}`, code: true },
  ];
}

function versionStep(version: number | undefined): string | undefined {
  if (!version) return undefined;
  // The earlier version is derived, not stored: 3 reads "v2 → v3", while 1 has no forerunner and
  // reads "v1". Zero or a missing number gives no fact at all.
  return version > 1 ? `v${version - 1} → v${version}` : `v${version}`;
}

/**
 * Anything under 1024 bytes is shown as that much, so a tiny file does not read as a fraction; 0
 * and missing sizes show nothing.
 */
const sizeText = (bytes: number | undefined) => (bytes ? formatSize(Math.max(bytes, 1024)) : undefined);
