/** The note at a question's end that tells the assistant which files were attached to it. */

const NOTE = /\s*\[Attached files? for this question — read with your document tools: (.+)\]\s*$/;

export function withAttachedNote(question: string, paths: readonly string[]): string {
  const noun = paths.length === 1 ? "file" : "files";
  return `${question}\n\n[Attached ${noun} for this question — read with your document tools: ${paths.join(", ")}]`;
}

export function splitAttachedNote(text: string): { question: string; paths: string[] } {
  const note = NOTE.exec(text);
  if (!note) return { question: text, paths: [] };
  // A comma may belong to a file's name; the next file always starts with its folder.
  return { question: text.slice(0, note.index).trimEnd(), paths: (note[1] ?? "").split(/,\s+(?=sources\/)/) };
}
