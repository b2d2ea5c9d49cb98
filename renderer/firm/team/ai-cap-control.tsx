/*
 * Shows a member's monthly limit as plain text, as a button or as a small form, depending on
 * `canManage` and on whether editing is under way. The limit comes in as cents, is edited as text
 * in dollars, and goes back through `parseLimit` to cents before the mutation. A successful save
 * or Escape closes the form, while a failed save keeps it open with the typed text and a message.
 */
import { useMutation } from "convex/react";
import { type FormEvent, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { describeMutationError, INPUT, LINK, PrimaryButton, SteadyLabel } from "../../kit";
import { limitLabel, parseLimit } from "./ai-cap-rules";
import type { FirmMember } from "./role-rules";

/**
 * 25050 cents become "250.5" and 0 becomes "0". No limit becomes an empty text, which `parseLimit`
 * reads back as null, so zero and no limit stay apart.
 */
const inDollars = (cents: number | null | undefined) =>
  cents === null || cents === undefined ? "" : String(cents / 100);

/** What a member may spend on Deep analysis in a month. Standard always runs. */
export function AiCapControl(props: {
  organizationId: Id<"organizations">;
  member: FirmMember;
  /** Whether the viewer may change it. */
  canManage: boolean;
}) {
  const { organizationId, member, canManage } = props;
  const { userId, aiOverageCapCents: limit } = member;
  const setUserCap = useMutation(backend.spendLimits.setUserCap);
  const [isEditing, setIsEditing] = useState(false);
  // Becomes true once the form has been closed. The button then takes the focus back, but doesn't
  // grab it when the row first appears.
  const [wasEdited, setWasEdited] = useState(false);
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState<string>();
  const [text, setText] = useState(inDollars(limit));
  const [shown, setShown] = useState(limit);
  // Brings the draft in line when a new limit arrives, during render instead of in an effect, so
  // the old text is not painted first. `setShown` makes the condition false on the next pass;
  // without it the render would loop.
  if (shown !== limit) {
    setShown(limit);
    setText(inDollars(limit));
  }

  // Starts from the current limit each time, which drops a draft left by Escape and any old
  // message.
  const open = () => {
    setText(inDollars(limit));
    setError(undefined);
    setIsEditing(true);
  };
  const close = () => {
    setIsEditing(false);
    setWasEdited(true);
  };
  if (!canManage) return <span>{limitLabel(limit)}</span>;
  if (!isEditing) {
    return (
      <button
        type="button"
        data-tip="Set monthly AI limit (gates Deep analysis; Standard always runs)"
        // biome-ignore lint/a11y/noAutofocus: it comes back in place of the form that had the focus
        autoFocus={wasEdited}
        onClick={open}
        className={LINK}
      >
        {limitLabel(limit)}
      </button>
    );
  }
  const save = async (event: FormEvent) => {
    event.preventDefault();
    // An empty field gives null, "250" gives 25000 and "1,250.50" gives 125050; "-5" gives
    // undefined.
    const capCents = parseLimit(text);
    if (isBusy) return;
    // The comparison is with undefined only, because null is a valid answer that removes the
    // limit.
    if (capCents === undefined) return setError("Write an amount in dollars, such as 250.");
    setIsBusy(true);
    setError(undefined);
    try {
      await setUserCap({ organizationId, userId, capCents });
      close();
    } catch (failure) {
      const fallback = "Couldn't save the limit — try again.";
      setError(describeMutationError("firm-members", failure, { action: "setUserCap" }, fallback));
    } finally {
      // The component stays mounted after `close`, so the flag has to be cleared on success too,
      // or the next edit would open disabled.
      setIsBusy(false);
    }
  };
  return (
    <form onSubmit={save} className="flex flex-wrap items-center justify-end gap-2">
      {error && (
        <p role="alert" className="text-small text-danger">
          {error}
        </p>
      )}
      <span aria-hidden="true">$</span>
      <input
        // biome-ignore lint/a11y/noAutofocus: it takes the place of the button that was pressed
        autoFocus
        aria-label="Monthly Deep-analysis limit in dollars"
        inputMode="decimal"
        placeholder="No extra limit"
        value={text}
        disabled={isBusy}
        aria-invalid={parseLimit(text) === undefined}
        onChange={(event) => setText(event.target.value)}
        onKeyDown={(event) => event.key === "Escape" && close()}
        className={`h-8 max-w-36 ${INPUT}`}
      />
      <PrimaryButton type="submit" size="sm" disabled={isBusy}>
        <SteadyLabel show={isBusy ? "…" : "Save"} labels={["Save", "…"]} />
      </PrimaryButton>
    </form>
  );
}
