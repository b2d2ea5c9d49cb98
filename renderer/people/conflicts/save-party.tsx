/** Saves a change to somebody's record. When a new name is that of an opponent, it first asks why that is right. */
import { useMutation } from "convex/react";
import type { FunctionArgs } from "convex/server";
import { type ReactNode, useEffect, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { isReason } from "../../../shared/matters/conflict-reason";
import {
  BaseModal,
  describeMutationError,
  ModalCancelButton,
  ModalError,
  ModalSubmitButton,
  useLatest,
  useModalExit,
  useShown,
} from "../../kit";
import { type RoleConflict, RoleConflictNotice, reasonFor, roleConflictFromError } from "./role-conflict";

type Change = Omit<FunctionArgs<typeof backend.parties.update>, "partyId" | "roleConflictReason" | "conflictsSeen">;
type Answer = ReturnType<typeof reasonFor>;
type Held = {
  conflict: RoleConflict;
  retry: (answer: Answer) => Promise<unknown>;
  end: (isSaved: boolean) => void;
  /** For a question that leaves the screen: the change then ends as its answer does, or fails without one. */
  leave: () => void;
};

/**
 * `question` has to be drawn; `save` ends when it is answered, with false when the change was given up. Where the screen
 * is gone and nobody can be asked, it fails.
 */
export function useSaveParty(partyId: Id<"parties">): {
  save: (change: Change) => Promise<boolean>;
  question: ReactNode;
} {
  const update = useMutation(backend.parties.update);
  const [held, setHeld] = useState<Held>();
  const isShown = useShown();
  const latest = useLatest(held);
  useEffect(() => () => latest.current?.leave(), [latest]);
  const save = async (change: Change) => {
    try {
      await update({ partyId, ...change });
      return true;
    } catch (refusal) {
      const conflict = roleConflictFromError(refusal);
      if (!conflict || !isShown.current) throw refusal;
      return new Promise<boolean>((resolve, reject) => {
        let answered: Promise<unknown> | undefined;
        const retry = (answer: Answer) => {
          answered = update({ partyId, ...change, ...answer });
          return answered;
        };
        const end = (isSaved: boolean) => {
          setHeld(undefined);
          resolve(isSaved);
        };
        const leave = () => (answered ? answered.then(() => resolve(true), reject) : reject(refusal));
        setHeld({ conflict, retry, end, leave });
      });
    }
  };
  return { save, question: held && <NameClashModal {...held} /> };
}

function NameClashModal({ conflict: first, retry, end }: Omit<Held, "leave">) {
  const [conflict, setConflict] = useState(first);
  const [isSaved, setIsSaved] = useState(false);
  const { isExiting, beginExit } = useModalExit(() => end(isSaved));
  const [reason, setReason] = useState("");
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState<string>();
  const canSave = !isBusy && isReason(reason);
  const isShown = useShown();
  const save = async () => {
    setIsBusy(true);
    setError(undefined);
    try {
      await retry(reasonFor(conflict, reason));
      setIsSaved(true);
      if (isShown.current) beginExit();
    } catch (failure) {
      // A colleague may have added somebody else meanwhile.
      setConflict(roleConflictFromError(failure) ?? conflict);
      setError(describeMutationError("party-name-clash", failure, {}, "Couldn't save the name — please try again."));
    }
    setIsBusy(false);
  };
  return (
    <BaseModal
      eyebrow="Conflict of interest"
      title="This may be somebody on the other side"
      maxWidth="max-w-lg"
      zIndex={210}
      isExiting={isExiting}
      onRequestClose={beginExit}
      onSubmit={(event) => {
        event.preventDefault();
        if (canSave) void save();
      }}
      footer={
        <>
          <ModalCancelButton onClick={beginExit} disabled={isBusy}>
            Don't save the name
          </ModalCancelButton>
          <ModalSubmitButton disabled={!canSave} isBusy={isBusy} busyLabel="Saving…">
            Save the name
          </ModalSubmitButton>
        </>
      }
    >
      <RoleConflictNotice
        conflict={conflict}
        reason={reason}
        onReasonChange={setReason}
        label="Why is that right here? (recorded in the firm's activity)"
      />
      {error && <ModalError>{error}</ModalError>}
    </BaseModal>
  );
}
