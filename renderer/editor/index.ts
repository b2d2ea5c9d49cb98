/** What the document viewer takes from the editor. The paper itself is loaded when a draft is opened. */

export {
  type MissingInFile,
  type UnsavedEdits,
  useFindUnsavedEdits,
  useUnsavedEdits,
} from "./live-draft/save-before-handing-out";
export { type LiveDraft, useLiveDraft } from "./live-draft/use-live-draft";
export { useHasUnsentWords } from "./sync/open-drafts";
