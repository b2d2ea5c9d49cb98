/** How a matter's notes are searched and counted, and from how many on a search is offered. */
import type { FunctionReturnType } from "convex/server";
import type { api as backend } from "../../../backend/_generated/api";
import { counted } from "../../../shared/text/counted";
import { plainLetters } from "../../../shared/text/plain-letters";

export type MatterNote = FunctionReturnType<typeof backend.memories.listNotes>[number];

/** Fewer notes than this are seen at a glance. */
export const FIND_FROM = 6;

export function findNotes<Note extends Pick<MatterNote, "content" | "author">>(
  notes: readonly Note[],
  query: string,
): readonly Note[] {
  const sought = plainLetters(query.trim());
  if (!sought) return notes;
  return notes.filter(({ content, author }) => plainLetters(`${content} ${author}`).includes(sought));
}

/** The notes to show: an open editor stays, whatever became of its note, for it holds what somebody is writing. */
export function withOpenEditors<Note extends Pick<MatterNote, "_id" | "createdAt">>(
  found: readonly Note[],
  edited: readonly Note[],
): readonly Note[] {
  const missing = edited.filter(({ _id }) => !found.some((note) => note._id === _id));
  return missing.length === 0 ? found : [...found, ...missing].sort((a, b) => b.createdAt - a.createdAt);
}

export function countText(shown: number, total: number, query: string): string {
  if (query.trim()) return `${shown} of ${total} notes match`;
  return `${counted(total, "note")} · newest first`;
}

/** The newest note on one line. */
export function latestNote(notes: readonly Pick<MatterNote, "content">[] = []): string {
  const text = notes[0]?.content.replace(/\s+/g, " ").trim();
  return text ? `Latest: ${text}` : "No notes yet";
}
