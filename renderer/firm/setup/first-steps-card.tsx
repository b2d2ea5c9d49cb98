/** The card on Today that leads a new firm, and each of its people, through the first steps. */
import { useMutation, useQuery } from "convex/react";
import { Check } from "lucide-react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { LINK, PlainButton, PrimaryButton, SecondaryButton, tellFailure } from "../../kit";
import { useEdition } from "../../platform/firm";
import { usePlatform } from "../../platform/platform";
import { FirmSection, SetupPart } from "./firm-section";
import { isFirmSetupSnoozed, snoozeFirmSetup } from "./snooze";
import { useLeaving } from "./use-leaving";

/** What somebody can do about their own interview; nothing once it is done or put off. */
export type PersonalSetupSlot = { onStart: () => void; onLater: () => void; onNever: () => void };

/**
 * Without `organizationId` there is no firm part, and with `personal` undefined there is no
 * personal part. The two are independent, so the card may hold one, both or neither.
 */
type SetupDeskProps = {
  organizationId?: Id<"organizations">;
  firmName?: string;
  personal: PersonalSetupSlot | undefined;
};

/**
 * Joins the firm's checklist and the person's own interview in one card. The hooks run before the
 * early `return null`, because React needs the same hooks in the same order on each render,
 * whether or not the card is shown.
 */
export function SetupDesk({ organizationId, firmName, personal }: SetupDeskProps) {
  // "skip" keeps the query from running without a firm. `checklist` is then undefined, as it is
  // while loading, and both cases leave `items` undefined.
  const checklist = useQuery(backend.firmSetup.checklist, organizationId ? { organizationId } : "skip");
  const setItemSkipped = useMutation(backend.firmSetup.setItemSkipped);
  const { inHouse } = useEdition(organizationId);
  const { navigate } = usePlatform();
  // Keeps the id of the firm that was put off, not a flag, so a change of `organizationId` in a
  // mounted card doesn't hide the next firm's steps as well.
  const [snoozedFirm, setSnoozedFirm] = useState<string>();
  const [whyFor, setWhyFor] = useState<string>();
  const { leaving, leave } = useLeaving();

  // The stored time alone would not cause a render, so the state hides the steps right after the
  // click, even if storage could not be written. The storage read covers a card that is mounted
  // again later.
  const isSnoozed = organizationId && (snoozedFirm === organizationId || isFirmSetupSnoozed(organizationId));
  // Defined only when the firm's part is to be shown: a firm is given, its checklist has loaded,
  // steps are left and they are not put off. The code below tests `items` instead of repeating
  // these conditions.
  const items = !isSnoozed && organizationId && checklist && !checklist.complete ? checklist.items : undefined;
  if (!items && !personal) return null;

  // Serves both directions: `skipped` says whether the step is being skipped or taken up again.
  // The open explanation is cleared at once, without waiting for the backend.
  const skip = (itemId: string, skipped: boolean) => {
    if (!organizationId) return;
    setWhyFor(undefined);
    // Not awaited, so a failure is passed to `tellFailure`. Nothing is changed locally; the list
    // shows the new state once the checklist query delivers it.
    setItemSkipped({ organizationId, itemId, skipped }).catch(tellFailure("firm-setup", { action: "setItemSkipped" }));
  };
  // Asks for the acknowledged exit: "See you tomorrow" stands for 520 ms, the fold takes 450 ms,
  // and the callback runs about 970 ms after the click. With reduced motion it runs at once.
  const remindTomorrow = () =>
    leave("card", true, () => {
      // The firm's steps are put off only if they were on show. A card with just the personal part
      // writes no snooze for the firm.
      if (items && organizationId) {
        snoozeFirmSetup(organizationId);
        setSnoozedFirm(organizationId);
      }
      // The button covers the whole card, so the interview is put off together with the firm's
      // steps.
      personal?.onLater();
    });

  // Stays undefined while only the personal part leaves, so the header, the accent line and the
  // firm's steps keep their normal look.
  const cardPhase = leaving?.target === "card" ? leaving.phase : undefined;
  const isFolding = cardPhase === "fold";
  return (
    <div
      aria-hidden={isFolding || undefined}
      // What the page leaves between its parts closes with the card.
      className={`grid ease-out [transition:grid-template-rows_450ms,margin_450ms,opacity_300ms,transform_450ms] ${
        isFolding ? "-mb-4 -translate-y-2.5 scale-98 grid-rows-[0fr] opacity-0" : "mb-1 grid-rows-[1fr]"
      }`}
    >
      <section className="relative min-h-0 overflow-hidden rounded-card border border-line bg-surface">
        <span
          aria-hidden="true"
          className={`absolute inset-x-0 top-0 h-0.5 origin-left bg-accent transition-transform duration-520 ease-linear ${cardPhase ? "scale-x-0" : ""}`}
        />
        <header className="flex min-h-12 items-center gap-3 border-b border-line py-2 pr-2.5 pl-4">
          <h2 className="mr-auto font-semibold">Finish setting up Tolvo</h2>
          {cardPhase ? (
            <p role="status" className="flex items-center gap-1.5 pr-2.5 text-ui font-medium text-success">
              <Check aria-hidden="true" className="icon icon-sm" />
              See you tomorrow
            </p>
          ) : (
            <PlainButton size="sm" onClick={remindTomorrow}>
              Remind me tomorrow
            </PlainButton>
          )}
        </header>
        <div className={`transition-opacity duration-(--slow) ${cardPhase ? "opacity-45" : ""}`}>
          {items && (
            <FirmSection
              items={items}
              firmName={firmName}
              inHouse={inHouse}
              whyFor={whyFor}
              setWhyFor={setWhyFor}
              onGo={navigate}
              onSkip={skip}
            />
          )}
          {personal && (
            <PersonalSection
              {...personal}
              isFolding={leaving?.target === "personal"}
              isApart={items !== undefined}
              onLeave={(done) => leave(items ? "personal" : "card", false, done)}
            />
          )}
        </div>
      </section>
    </div>
  );
}

/**
 * "Not now" and "Don't ask again" hand their callbacks to `onLeave`, which runs them after the
 * fold; "Start the interview" calls `onStart` directly. `isApart` draws the line that separates
 * this part from the firm's steps above it.
 */
function PersonalSection(
  props: PersonalSetupSlot & { isFolding: boolean; isApart: boolean; onLeave: (done: () => void) => void },
) {
  return (
    <div
      className={`grid ease-out [transition:grid-template-rows_450ms,opacity_300ms] ${props.isFolding ? "grid-rows-[0fr] opacity-0" : "grid-rows-[1fr]"}`}
    >
      <section className={`min-h-0 overflow-hidden ${props.isApart ? "border-t border-line" : ""}`}>
        <SetupPart
          kind="you"
          title="Just for you"
          count="0 / 1"
          side={
            <span className="flex flex-wrap content-start justify-end gap-2">
              <SecondaryButton size="sm" onClick={() => props.onLeave(props.onLater)}>
                Not now
              </SecondaryButton>
              <PrimaryButton size="sm" onClick={props.onStart}>
                Start the interview
              </PrimaryButton>
            </span>
          }
        >
          Tell Tolvo how you work — a 10-minute interview for your signature, contact details, and how you like drafts
          to read. Only changes Tolvo for you.{" "}
          <button type="button" className={LINK} onClick={() => props.onLeave(props.onNever)}>
            Don’t ask again
          </button>
        </SetupPart>
      </section>
    </div>
  );
}
