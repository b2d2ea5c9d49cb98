/** What is said above a draft while the words typed in it don't reach the others. */
import { LinkButton, useLasting } from "../../kit";
import type { SyncedDraft } from "../sync/use-draft-sync";

/** A connection that is back at once is not worth a word. */
const SHOWN_AFTER_MS = 3000;

/**
 * Shows one of two messages, depending on whether this computer could keep the words. The worse
 * case is an alert, the other a mere status.
 */
export function UnsentWords({ trouble }: Pick<SyncedDraft, "trouble">) {
  // Both troubles feed one flag, so a change from "unsent" to "unkept" leaves it true and doesn't
  // count as a new trouble. The text below follows the current value.
  const isUnsent = useLasting(trouble === "unsent" || trouble === "unkept", SHOWN_AFTER_MS);
  if (!isUnsent) return null;
  return trouble === "unkept" ? (
    <p role="alert" className="flex-none border-b border-danger-line bg-danger-soft px-5 py-1.5 text-ui">
      Your last words aren't saved yet, and this computer couldn't keep them either. Leave Tolvo open until the
      connection is back, or copy them.
    </p>
  ) : (
    <p role="status" className="flex-none border-b border-accent-line bg-accent-soft px-5 py-1.5 text-ui">
      Your last words aren't saved yet. They are kept on this computer and go out when the connection is back.
    </p>
  );
}

/** Words that the draft can't take in any more: the user copies what is needed. */
export function RefusedWords({
  trouble,
  startAfresh,
  stranded,
  dropStranded,
}: Pick<SyncedDraft, "trouble" | "startAfresh" | "stranded" | "dropStranded">) {
  // `trouble` holds one value, so the first two notices exclude each other, and both offer
  // `startAfresh`. Stranded words don't depend on it and can stand beside either. Their texts are
  // joined by line breaks, which `whitespace-pre-wrap` keeps visible, and `select-text` lets the
  // user copy them before `dropStranded` is called.
  return (
    <>
      {trouble === "refused" && (
        <p role="alert" className="flex-none border-b border-danger-line bg-danger-soft px-5 py-1.5 text-ui">
          Your last words don't fit the draft any more and can't be saved. Copy them, then{" "}
          <LinkButton onClick={startAfresh}>open the draft as it is saved</LinkButton>.
        </p>
      )}
      {trouble === "unopened" && (
        <p role="alert" className="flex-none border-b border-danger-line bg-danger-soft px-5 py-1.5 text-ui">
          This draft couldn't be opened. <LinkButton onClick={startAfresh}>Try again</LinkButton>
        </p>
      )}
      {stranded.length > 0 && (
        <div role="alert" className="flex-none border-b border-danger-line bg-danger-soft px-5 py-1.5 text-ui">
          <p>
            Words that you typed here earlier have no place in the draft any more. Copy what you need, then{" "}
            <LinkButton onClick={dropStranded}>remove them</LinkButton>.
          </p>
          <p className="max-h-24 overflow-y-auto font-serif whitespace-pre-wrap select-text">
            {stranded.map(({ text }) => text).join("\n")}
          </p>
        </div>
      )}
    </>
  );
}
