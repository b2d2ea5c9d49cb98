/** The notes that the assistant keeps: their tiers, who may write them, and how they read in its instructions. */
import NOTES_RULE from "./notes-rule.txt?raw";

/**
 * The order here is also the order of the blocks in the prompt, since `visibleTiers` filters this
 * list without sorting it.
 */
export const MEMORY_TIERS = ["personal", "firm", "matter"] as const;
export type MemoryTier = (typeof MEMORY_TIERS)[number];
export const MEMORY_CATEGORIES = ["preference", "instruction", "fact", "context"] as const;

/**
 * remember.ts holds the same three pairs, so the two tables have to change together.
 */
export const TIER_TO_SCOPE = { personal: "user", firm: "organization", matter: "matter" } as const;

const TIER_HEADING: Record<MemoryTier, string> = {
  personal: "How you (the user) work — personal, cross-matter",
  firm: "Firm playbook — shared by the firm",
  matter: "This matter — facts and context that stay here",
};

export type Actor = { isFirmMember: boolean };
export type MemoryNote = { content: string; category: string; writtenBy?: string; byGuest?: boolean };

/**
 * A member gets all three tiers, a guest gets personal and matter.
 */
export function visibleTiers({ isFirmMember }: Actor): MemoryTier[] {
  return MEMORY_TIERS.filter((tier) => isFirmMember || tier !== "firm");
}

/**
 * The same condition as in `visibleTiers`: whoever can't see the firm tier can't write to it
 * either. Change both together.
 */
export function canWriteTier({ isFirmMember }: Actor, tier: MemoryTier): boolean {
  return isFirmMember || tier !== "firm";
}

/** Nothing when there is no note to show. */
export function assembleMemoryPrompt(
  notes: Record<MemoryTier, readonly MemoryNote[]>,
  actor: Actor,
): string | undefined {
  // Visibility is applied before the notes are read, so firm notes passed in for a guest still
  // stay out of the text.
  const blocks = visibleTiers(actor)
    .filter((tier) => notes[tier].length > 0)
    .map((tier) => [`### ${TIER_HEADING[tier]}`, ...notes[tier].map(renderMemoryNote)].join("\n"));
  if (blocks.length === 0) return undefined;
  const head = ["## MEMORY", NOTES_RULE.trim(), "Matter memories never leave this matter."].join("\n");
  return [head, ...blocks].join("\n\n");
}

/**
 * Line breaks and the blanks around them become one space, so that a note can't start a heading or
 * a bullet of its own: "Short\n## memos" reads "Short ## memos".
 */
export function renderMemoryNote(note: MemoryNote): string {
  const content = note.content.replace(/\s*[\r\n\u2028\u2029]\s*/g, " ").trim();
  return `- [${note.category} · ${memoryNoteAuthor(note)}] ${content}`;
}

export function memoryNoteAuthor({ writtenBy, byGuest }: MemoryNote): string {
  // The guest flag is tested first, or a note saved by the assistant in a guest's session would
  // pass as an ordinary one.
  if (byGuest) {
    return writtenBy === "agent"
      ? "saved by the assistant in an outside guest's session"
      : "note from an outside guest, not the firm";
  }
  if (writtenBy === "agent") return "saved by the assistant";
  return writtenBy === "person" ? "written by a person at the firm" : "saved earlier";
}
