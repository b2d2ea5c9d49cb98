/*
 * Shows the dialog for the offer that the shared store names as current for the matter, one at a
 * time. A fix runs through the workspace api; on success the store is told, the button says so for
 * a moment and the dialog closes itself. Closing ends in the callback given to useModalExit, which
 * records the version as kept or merely settles it. The store then names the next offer.
 */
import { useEffect, useRef, useState, useSyncExternalStore } from "react";
import {
  BaseModal,
  ModalError,
  ModalSubmitButton,
  reportError,
  SecondaryButton,
  SteadyLabel,
  useModalExit,
} from "../../kit";
import { useQuietMoment } from "../../platform/typing-pause";
import { type CourtFormatOffer, courtFormatOffers } from "./offers";
import { REASON } from "./why-not-fixed";

const FIXED_SHOWN_MS = 1200;

const LABELS = { idle: "Fix to court rules", fixing: "Fixing…", fixed: "Fixed ✓" };

/** Offers to bring a filing of the open matter into its court's format. */
export function CourtFormatFixHost({ matterId }: { matterId: string }) {
  const { subscribeOffers, currentOffer } = courtFormatOffers;
  // currentOffer returns the stored object itself, not a copy. useSyncExternalStore compares
  // snapshots by identity, and a fresh object on each call would make it render without end.
  const offer = useSyncExternalStore(subscribeOffers, () => currentOffer(matterId));
  const isMoment = useQuietMoment(offer !== undefined, offer?.isAsked);
  // The key gives each version a new dialog, so no error, state or kept mark passes from one offer
  // to the next.
  return offer && isMoment ? <CourtFormatFixModal key={offer.versionKey} offer={offer} /> : null;
}

export function CourtFormatFixModal({ offer }: { offer: CourtFormatOffer }) {
  const { matterId, relativePath, fileName, violation } = offer;
  const isKept = useRef(false);
  const { isExiting, beginExit } = useModalExit(() => {
    if (isKept.current) courtFormatOffers.keepAsIs(offer);
    else courtFormatOffers.settleOffer(offer);
  });
  const [state, setState] = useState<keyof typeof LABELS>("idle");
  const [error, setError] = useState<string>();
  const isFixed = state === "fixed";
  // Settling here and again at the end of the closing does no harm: the store drops an offer only
  // while that same version is still waiting.
  useEffect(() => {
    if (!isFixed) return;
    const timer = setTimeout(beginExit, FIXED_SHOWN_MS);
    return () => {
      clearTimeout(timer);
      // Also when the user leaves the matter before the dialog has closed.
      courtFormatOffers.settleOffer(offer);
    };
  }, [isFixed, beginExit, offer]);

  const keep = () => {
    // A fix that runs, or has been made, is not taken back by closing the dialog.
    isKept.current = state === "idle";
    beginExit();
  };
  const fix = async () => {
    setState("fixing");
    setError(undefined);
    // A rejected call is turned into the shape of a refusal, so one branch below handles both and
    // REASON has a text for it.
    const result = await api.workspace.conformCourtFormat(matterId, relativePath).catch((failure: unknown) => {
      reportError("court-format-fix", failure, { matterId });
      return { ok: false, reason: "failed" } as const;
    });
    if (!result.ok) {
      setError(REASON[result.reason]);
      // Back to idle, the fix can be tried again, and closing now counts as keeping the file as it
      // is.
      setState("idle");
      return;
    }
    // With this mark the store leaves the offer in place when the repaired file is noted without
    // violations, so the dialog can finish.
    courtFormatOffers.markFixed(offer);
    setState("fixed");
  };
  // With nothing to fix automatically there is a single button, and it too keeps the version, so
  // it is not offered again.
  const canFix = violation.fixable.length > 0;
  return (
    <BaseModal
      eyebrow="Court filing"
      title="This filing doesn't meet the court's rules"
      description={`${fileName} was saved, marked “Not to court rules” — checked against ${violation.checkedAgainst}.`}
      maxWidth="max-w-lg"
      closeOnBackdrop
      isExiting={isExiting}
      onRequestClose={keep}
      footer={
        canFix ? (
          <>
            <SecondaryButton size="sm" disabled={state !== "idle"} onClick={keep}>
              Keep as is
            </SecondaryButton>
            <ModalSubmitButton disabled={state !== "idle"} onClick={fix}>
              <SteadyLabel show={LABELS[state]} labels={Object.values(LABELS)} />
            </ModalSubmitButton>
          </>
        ) : (
          <ModalSubmitButton onClick={keep}>I'll fix it</ModalSubmitButton>
        )
      }
    >
      {canFix && <Findings title="Tolvo can fix" items={violation.fixable} />}
      {violation.remaining.length > 0 && (
        <div>
          <Findings title="Needs you" items={violation.remaining} />
          <p className="mt-2 text-ui text-muted">Ask Tolvo to revise it, or edit it yourself.</p>
        </div>
      )}
      {error && <ModalError>{error}</ModalError>}
    </BaseModal>
  );
}

/**
 * The texts serve as keys, so they have to differ within one list.
 */
const Findings = ({ title, items }: { title: string; items: string[] }) => (
  <section>
    <h3 className="font-semibold">{title}</h3>
    <ul className="mt-1 list-disc space-y-1 pl-5 text-soft">
      {items.map((item) => (
        <li key={item}>{item}</li>
      ))}
    </ul>
  </section>
);
