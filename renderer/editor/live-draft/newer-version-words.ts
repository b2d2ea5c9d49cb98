/** What is said about a newer version that the editor holds back. */

type HeldCopy = {
  /**
   * The lead and next pair is shown beside the draft being edited. The viewing pair is for when
   * the newer version itself is on screen, where "keep editing" would make no sense. Leads take
   * the version number and the other two are fixed text.
   */
  lead: (version: number) => string;
  next: string;
  viewingLead: (version: number) => string;
  viewingNext: string;
};

/**
 * Serves both as the base that other entries spread and as the fallback for a kind without an
 * entry.
 */
const NO_STRUCTURE: HeldCopy = {
  lead: (version) => `Tolvo saved a newer version (v${version}) that the editor can't open.`,
  next: "It's in History. Keep editing and your next save becomes the newest version.",
  viewingLead: (version) => `This is the newest version (v${version}). Tolvo saved it in a form the editor can't open.`,
  viewingNext:
    "Ask Tolvo to change it, or go back to the draft you were editing. A save there becomes the newest version.",
};

/**
 * Keyed by the reason the version was held. Partial makes the compiler treat a lookup as possibly
 * undefined, which heldCopy settles. An entry that offers to discard edits or drop suggestions
 * needs its kind in canDiscard of the notice, or the text names a choice that has no button.
 */
const HELD_COPY: Partial<Record<string, HeldCopy>> = {
  "edits-refused": {
    lead: (version) =>
      `Tolvo saved a newer version (v${version}), but your unsaved edits can't be saved under the court's rules yet.`,
    next: "Save to see what to fix (Tolvo's version stays in History), or discard your edits to load it.",
    viewingLead: (version) => `This is the newest version (v${version}).`,
    viewingNext: "Go back to the draft you were editing to save or discard your edits.",
  },
  // A colleague's version: nothing refuses the edits, they only aren't saved yet.
  "unsaved-edits": {
    // Doesn't say who saved it, unlike the entry above, which names Tolvo.
    lead: (version) => `A newer version (v${version}) was saved while this draft had unsaved edits.`,
    next: "It's in History. Keep editing and your next save becomes the newest version, or discard your edits to load it.",
    viewingLead: (version) => `This is the newest version (v${version}).`,
    viewingNext: "Go back to the draft you were editing to save or discard your edits.",
  },
  undecided: {
    // Speaks of suggestions and not of edits, since those are what loading the newer version would
    // drop.
    lead: (version) => `A newer version (v${version}) was saved while this draft had suggestions to decide on.`,
    next: "It's in History. Keep editing and your next save becomes the newest version, or drop the suggestions to load it.",
    viewingLead: (version) => `This is the newest version (v${version}).`,
    viewingNext: "Go back to the draft you were editing to decide on its suggestions.",
  },
  "by-person": {
    ...NO_STRUCTURE,
    // Replaces everything but next, which still holds: the version is in History and the next save
    // becomes the newest.
    lead: (version) => `A newer version (v${version}) was saved outside the editor.`,
    viewingLead: (version) => `This is the newest version (v${version}). It was saved outside the editor.`,
    viewingNext: "Make it editable, or go back to the draft you were editing. A save there becomes the newest version.",
  },
  "not-editable": {
    ...NO_STRUCTURE,
    // Replaces only the two leads; what the user can do is the same as in the base entry.
    lead: (version) => `Tolvo saved a newer version (v${version}) that can't be edited here.`,
    viewingLead: (version) =>
      `This is the newest version (v${version}). It can't be edited here: its court's format can't be checked in the editor.`,
  },
  "load-failed": {
    // The words "Try again" match a button that the notice shows for this kind alone.
    lead: (version) => `Tolvo saved a newer version (v${version}), and it didn't finish loading here.`,
    next: "Try again to load it, or keep editing and your next save becomes the newest version.",
    viewingLead: (version) => `This is the newest version (v${version}). It didn't finish loading into the editor.`,
    viewingNext: "Try again to load it, or go back to the draft you were editing.",
  },
};

/**
 * Takes any string, so a reason with no entry here still gets a complete text: heldCopy("other")
 * answers with NO_STRUCTURE.
 */
export const heldCopy = (kind: string): HeldCopy => HELD_COPY[kind] ?? NO_STRUCTURE;
