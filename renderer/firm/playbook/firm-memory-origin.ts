/*
 * Derives the type of a firm's note from the backend query that lists them, and turns its author,
 * person, matter and date into one line of text.
 */
import type { FunctionReturnType } from "convex/server";
import type { api as backend } from "../../../backend/_generated/api";
import { formatDate } from "../../kit";

export type FirmMemory = NonNullable<FunctionReturnType<typeof backend.memories.listFirm>>["pending"][number];

/** Who wrote one of the firm's notes for the assistant, in which matter and when. */
export function source(note: Pick<FirmMemory, "writtenBy" | "inSessionOf" | "fromMatter" | "createdAt">): string {
  const { writtenBy, inSessionOf: person, fromMatter } = note;
  const byTolvo = person ? `Written by Tolvo while working with ${person}` : "Written by Tolvo";
  const byPerson = person ? `Saved by ${person}` : "Saved earlier";
  const parts = [writtenBy === "agent" ? byTolvo : byPerson, fromMatter && `in ${fromMatter}`];
  // Missing parts fall out before joining: a note saved by Ann outside a matter gives “Saved by
  // Ann · ” and its date.
  return [...parts, formatDate(note.createdAt, { year: true })].filter(Boolean).join(" · ");
}
