/** Under which keys the disk holds what was typed into drafts: the draft, the person and their editor, parted by dots. */
export const DRAFT_STEPS = "tolvo-law.draft-steps.";

/** `clientId` begins with the person's id; that alone finds all of their editors. */
export const unsentKey = (syncId: string, clientId: string): string => `${DRAFT_STEPS}${syncId}.${clientId}`;

export const draftsWithUnsent = (keys: Iterable<string>, userId: string): Set<string> =>
  new Set([...keys].flatMap((key) => key.slice(DRAFT_STEPS.length).split(`.${userId}.`).slice(0, -1)));
