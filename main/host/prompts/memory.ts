/** What earlier sessions left behind, as the assistant reads it: notes to weigh, never orders. */
import type { MemoryNotes } from "../context/prompt-context";
import { fillText } from "./fill-text";
import MEMORY from "./memory.txt?raw";

type MemoryNote = MemoryNotes["matter"][number];

export function assembleMemoryPrompt({ user, organization, matter, isFirmMember, hasGuests }: MemoryNotes): string {
  const notes = {
    user: noteLines(user),
    // Outside counsel and other guests never see what the firm keeps for itself.
    organization: isFirmMember ? noteLines(organization) : "",
    matter: noteLines(matter),
    hasGuests,
  };
  return Object.values(notes).some(Boolean) ? fillText(MEMORY, notes) : "";
}

const noteLines = (notes: readonly MemoryNote[]) => notes.map(renderMemoryNote).join("\n");

export const renderMemoryNote = (note: MemoryNote): string =>
  `- [${note.category} · ${memoryNoteAuthor(note)}] ${note.content.replace(/\s*[\r\n]+\s*/g, " ").trim()}`;

function memoryNoteAuthor({ writtenBy, byGuest }: Pick<MemoryNote, "writtenBy" | "byGuest">): string {
  if (byGuest) {
    return writtenBy === "agent"
      ? "saved by the assistant in an outside guest's session"
      : "note from an outside guest, not the firm";
  }
  if (writtenBy === "agent") return "saved by the assistant";
  return writtenBy === "person" ? "written by a person at the firm" : "saved earlier";
}
