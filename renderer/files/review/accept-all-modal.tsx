/*
 * Works out from the queue passed in what a bulk acceptance would cover, shows those counts in a
 * dialog, and then sends the acceptance to the backend in a loop. The queue serves for counting
 * only: the mutation gets the matter and an upper limit, not a list of documents. `typed` unlocks
 * the button, `run` locks it again and carries the progress, and `error` holds the message of a
 * failed attempt. A finished run closes the dialog; a failed one leaves it open for another try.
 */
import { useMutation } from "convex/react";
import { type FormEvent, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { canAcceptTogether } from "../../../shared/documents/accept-privilege-proposals";
import { MAX_ASKED } from "../../../shared/documents/review-queue";
import { capitalized } from "../../../shared/text/capitalized";
import { counted } from "../../../shared/text/counted";
import {
  BaseModal,
  errName,
  extractError,
  Fact,
  Facts,
  isNameTyped,
  ModalCancelButton,
  ModalError,
  PrimaryButton,
  reportCaught,
  SteadyLabel,
  TypeToConfirm,
  useModalExit,
} from "../../kit";
import { useSay } from "../../platform/firm";
import { isAuthored, PRIVILEGE_OPTIONS } from "./privilege-choices";
import type { PrivilegeReviewItem } from "./privilege-row";

/**
 * The `ariaLabel` of the field spells this word out itself, so a change here has to be made there
 * too.
 */
const WORD = "accept";

/**
 * Accepts what Tolvo proposes on privilege for all documents at once, except where it is unsure; asks for a typed word
 * first.
 */
export function AcceptAllPrivilegeModal(props: {
  matterId: Id<"projects">;
  queue: readonly PrivilegeReviewItem[];
  onClose: () => void;
}) {
  const say = useSay();
  const { matterId, queue } = props;
  const accept = useMutation(backend.intake.privilege.acceptAllPrivilegeProposals);
  const { isExiting, beginExit } = useModalExit(props.onClose);
  const [typed, setTyped] = useState("");
  // Undefined while nothing is being accepted; the submit button and the cancel button both go by
  // that.
  const [run, setRun] = useState<{ done: number; total: number }>();
  const [error, setError] = useState<string>();
  const sure = queue.filter(canAcceptTogether);
  const unsure = queue.filter(
    ({ privilegeState, privilegeFlag }) => privilegeState === "proposed" && privilegeFlag === "maybe",
  ).length;
  // Counted within `sure`: the privilege of these documents is accepted with the rest while their
  // proposed authorship stays open, so one document can stand both in the title's count and under
  // “Left for you”.
  const authored = sure.filter(({ proposedProvenance }) => isAuthored(proposedProvenance)).length;
  const left = [
    ...(unsure > 0 ? [`${unsure} marked “maybe privileged” — those need a real call`] : []),
    ...(authored > 0 ? [`the authorship of ${counted(authored, "document")}`] : []),
  ];
  const isReady = isNameTyped(typed, WORD) && run === undefined;
  const start = async (event: FormEvent) => {
    event.preventDefault();
    if (!isReady) return;
    setError(undefined);
    // Taken once per run, so the limit holds even if the queue changes meanwhile. With 0 the loop
    // body never runs and the dialog simply closes.
    const total = sure.length;
    setRun({ done: 0, total });
    try {
      // Never more than the number that was agreed to: others may follow in the queue.
      for (let done = 0; done < total; ) {
        // One call may accept fewer than it was allowed, so each asks only for what is still open:
        // with a total of 120 and 50 accepted so far, the next asks for at most 70.
        const { accepted, remaining } = await accept({ matterId, most: total - done });
        done += accepted;
        setRun({ done, total });
        // The second check ends a pass that accepted nothing; without it `done` would stop growing
        // and the loop would never end.
        if (remaining === 0 || accepted === 0) break;
      }
      // `run` stays set on success, which keeps the button disabled while the dialog leaves.
      beginExit();
    } catch (failure) {
      reportCaught("privilege-accept-all", errName(failure), { matterId });
      setError(extractError(failure) ?? "Could not accept the proposals");
      // Unlocks the button; `typed` is kept, so another try needs no retyping.
      setRun(undefined);
    }
  };
  const idle = `Accept ${sure.length}`;
  const busy = run && `Accepting… ${run.done} of ${run.total}`;
  return (
    <BaseModal
      title={`Accept ${counted(sure.length, "privilege proposal")}?`}
      description="Tolvo's read becomes the confirmed answer for each document. You can change any single document later."
      isExiting={isExiting}
      onRequestClose={beginExit}
      onSubmit={start}
      footer={
        <>
          <ModalCancelButton onClick={beginExit} disabled={run !== undefined} />
          <PrimaryButton type="submit" disabled={!isReady}>
            <SteadyLabel
              show={busy ?? idle}
              labels={[idle, busy ?? "", `Accepting… ${sure.length} of ${sure.length}`]}
            />
          </PrimaryButton>
        </>
      }
    >
      <div className="grid gap-4">
        <Facts look="box">
          {PRIVILEGE_OPTIONS.map(({ value, label }) => {
            const count = sure.filter(({ privilegeFlag }) => privilegeFlag === value).length;
            return (
              count > 0 && (
                <Fact key={value} label={label}>
                  {counted(count, "document")}
                </Fact>
              )
            );
          })}
          {authored > 0 && (
            <Fact label="Authorship">
              {authored}
              {say(
                " proposed as firm work product or court filing — NOT moved by this button; decide per document here, or move any file between Files and Drafts from its row",
              )}
            </Fact>
          )}
          <Fact label="Left for you">
            {left.length > 0
              ? capitalized(left.join("; "))
              : queue.length < MAX_ASKED
                ? "Nothing — the queue empties"
                : "The documents that follow these in the queue"}
          </Fact>
          <Fact label="Record">One audit entry per document, marked as a bulk confirmation by you</Fact>
        </Facts>
        <TypeToConfirm
          expected={WORD}
          typed={typed}
          onChange={setTyped}
          prompt="To confirm, type:"
          ariaLabel="Type accept to confirm"
        />
        {error && <ModalError>{error}</ModalError>}
      </div>
    </BaseModal>
  );
}
