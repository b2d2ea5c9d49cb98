/** Why a draft can't be edited here, by the backend's reason. */
export const UNAVAILABLE_REASON: Partial<Record<string, string>> = {
  "no-structure": "This draft was made before it could be edited here. Ask Tolvo to rebuild it, then edit it here.",
  "filing-awaits-editor-update":
    "This filing can't be edited here yet: Tolvo hasn't finished checking its court's format, or it was built before filings could open here. Edit the Word file, or ask Tolvo to rebuild it.",
  "changed-in-word":
    "This filing was changed in Word in a way that can't be edited here: in its caption, signature or certificate, or with footnotes, pictures or tracked changes. Edit the Word file, or ask Tolvo to rebuild it.",
  "too-large": "This draft is too large to edit here. Edit the Word file instead.",
};

/** Where it is known what in the file is in the way. */
export const obstacleWords = (obstacles: readonly string[]): string =>
  ["This filing can't be edited here.", ...obstacles, "Change it in Word, or ask Tolvo to."].join(" ");
