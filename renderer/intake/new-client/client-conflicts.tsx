/*
 * Shows the matches that stopped a new client from being created and collects the answer to them.
 * The hits are folded into rows, and a row may offer to use the client it names instead of
 * creating another. Taking that offer calls the flow at once, whereas the note is only stored in
 * the flow and sent when the surrounding form is submitted. Nothing is kept here: the note, the
 * chosen client, the busy state and the error are all read from the flow.
 */
import { ModalError, SecondaryButton, Stamp, TextAreaField } from "../../kit";
import { MattersOfHit } from "../../people/conflicts/matters-of-hit";
import {
  type ConflictHit,
  foldHits,
  placesOf,
  RESOLUTION_MAX,
  sidesClash,
} from "../../people/conflicts/name-conflict-rules";
import type { NewClient } from "./use-new-client";

/** Whom the firm knows by a name like the new client's, and what is to happen about it. */
export const ClientConflicts = ({ flow, hits }: { flow: NewClient; hits: readonly ConflictHit[] }) => {
  // The wording follows the folded rows, not the raw hits, so several hits folded into one row
  // read as "a match".
  const found = foldHits(hits);
  return (
    <>
      <p className="text-soft">
        Before creating <strong className="font-semibold text-ink wrap-anywhere">{flow.form.name.trim()}</strong>, Tolvo
        checked the firm’s book and found {found.length === 1 ? "a match" : "matches"}. Nothing has been created yet.
      </p>
      <ul className="overflow-clip rounded-card border border-line">
        {found.map(({ hit, matters, matterIds }, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the rows never change places
          <HitRow key={place} flow={flow} hit={hit} matters={matters} matterIds={matterIds} />
        ))}
      </ul>
      <TextAreaField
        label={
          flow.sameClient
            ? "The other matches? Record how the conflict is resolved"
            : "Different person? Record how the conflict is resolved"
        }
        maxLength={RESOLUTION_MAX}
        placeholder="Different person of the same name: date of birth and address confirmed distinct. Cleared by Dana Whitlock."
        hint="Recorded to the matter’s conflict-check audit trail."
        value={flow.note}
        onChange={flow.setNote}
      />
      {flow.error && <ModalError>{flow.error}</ModalError>}
    </>
  );
};

type HitRowProps = { flow: NewClient; hit: ConflictHit; matters: number; matterIds: readonly string[] };

/**
 * The offer to use the same client appears only on a row whose role is client and which is neither
 * an opponent nor deleted. A deleted one gets the hint about restoring instead. Roles are shown
 * with their underscores as spaces, and the score as a rounded percentage: 0.876 reads 88%.
 */
function HitRow({ flow, hit, matters, matterIds }: HitRowProps) {
  // Serves both as a flag for the red bar and stamp and as the text below them. That text is shown
  // for an opponent or a former party; other clashes get the fixed sentence.
  const clash = sidesClash(hit);
  // True only after the server, asked with this client, still answered with conflicts. Pressing
  // the button then clears the choice rather than asking again.
  const isChosen = flow.sameClient === hit.matchedPartyId;
  return (
    <li
      className={`relative grid justify-items-start gap-1 border-t border-line px-4 py-2.5 first:border-t-0 ${
        clash ? "before:absolute before:inset-y-0 before:left-0 before:w-[3px] before:bg-danger" : ""
      }`}
    >
      <p className="wrap-anywhere text-soft">
        {clash && (
          <span className="mr-2">
            <Stamp tone="red">Role conflict</Stamp>
          </span>
        )}
        <strong className="font-semibold text-ink">{hit.matchedPartyName}</strong> —{" "}
        {hit.matchedRole.replaceAll("_", " ")} {placesOf(matters, hit, "existing")}
      </p>
      <MattersOfHit matterIds={matterIds} />
      {clash && (
        <p className="text-ui text-danger">
          {hit.isOpponent || hit.isFormer
            ? clash
            : "The firm is against this person on another matter. Making them a client is a role conflict, not just a name match."}
        </p>
      )}
      <p className="text-small wrap-anywhere text-muted">
        matches “{hit.matchedQueryName}” ({Math.round(hit.score * 100)}% {hit.matchType})
      </p>
      {hit.isDeleted && <p className="text-small text-muted">An admin can restore them under Clients, Deleted.</p>}
      {hit.matchedRole === "client" && !hit.isOpponent && !hit.isDeleted && (
        <SecondaryButton
          size="sm"
          className="mt-1 h-auto! min-h-7 max-w-full py-1 text-left whitespace-normal!"
          aria-pressed={isChosen}
          disabled={flow.isBusy}
          onClick={() => flow.takeSameClient(hit.matchedPartyId)}
        >
          {isChosen && "✓ "}This is the same client —{" "}
          {flow.form.opensMatter ? "open the matter under" : "use the record of"} {hit.matchedPartyName}
        </SecondaryButton>
      )}
    </li>
  );
}
