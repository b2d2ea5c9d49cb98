/** What the document viewer takes from the editor. The paper itself is loaded when a draft is opened. */
export { type LiveDraft, useLiveDraft } from "./live-draft/use-live-draft";
export { type UnsavedEdits, useUnsavedEdits } from "./live-draft/use-unsaved-edits";
