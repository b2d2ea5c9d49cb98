/** The road from a new client's files to their matter: what was read, what the user decided, and what is sent. */
import { useMutation, useQuery } from "convex/react";
import { useEffect, useRef, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { discardBatchesFor, dismissUpload, getUploads } from "../../files/uploads";
import { useUploadBatches, useUploads } from "../../files/uploads/use-uploads";
import { guardAction, tellFailure } from "../../kit";
import type { FirmMember } from "../new-client/client-form";
import type { IntakeStart } from "./drop-start";
import {
  answerPage,
  type ConflictNotePage,
  checkedNames,
  clientOptions,
  openHits,
  type ReviewHit,
  rolesBeside,
  sameClientHits,
  stepOf,
} from "./intake-rules";
import { buildForm, canConfirm, type IntakeForm, toConfirmArgs } from "./review-form";

/**
 * Holds the state of one intake and works out which page to show. Queries give what the files
 * yielded, the user's choices are kept beside them, and stepOf derives the page from both; no page
 * is stored, so going back means clearing the choice that led on. The usual order is choosing the
 * client, settling a match, answering conflicts while asking for the details, editing the form
 * built from them, and confirming, which opens the matter or returns more conflicts. Leaving
 * before the matter is opened drops its uploads.
 */
type PartyId = Id<"parties">;

/** Stands for a name that the user types. */
export const SOMEONE_ELSE = "__other";
const NO_ROWS: never[] = [];
const NOT_REMOVED = "The files of the discarded intake couldn’t be removed just now. They are erased after 30 days.";

export type IntakeOptions = {
  organizationId: Id<"organizations">;
  members: readonly FirmMember[];
  start: IntakeStart | undefined;
  onDone: (matterId: Id<"projects">) => void;
  onCancelled: () => void;
};

export function useIntake({ organizationId, members, start, onDone, onCancelled }: IntakeOptions) {
  const matterId = start?.matterId;
  // Without a matter id "skip" keeps the query from running; the result is undefined then and also
  // while it loads.
  const read = useQuery(backend.intake.clientRead.get, matterId ? { matterId } : "skip");
  const requestRead = useMutation(backend.intake.clientRead.request);
  const confirm = useMutation(backend.intake.confirm.confirm);
  const cancelDraft = useMutation(backend.intake.drafts.cancel);
  const allUploads = useUploads(matterId);
  const allBatches = useUploadBatches(matterId);
  const uploads = matterId ? allUploads.filter(({ notice }) => !notice) : NO_ROWS;
  const batches = matterId ? allBatches : NO_ROWS;

  const [who, setWho] = useState<{ name: string; existingPartyId?: PartyId }>();
  const [whoPick, setWhoPick] = useState("");
  const [whoOther, setWhoOther] = useState("");
  // The name that was picked automatically, kept so that it can be told from the user's own pick.
  const [autoPick, setAutoPick] = useState<string>();
  const [matchDecision, setMatchDecision] = useState<"existing" | "new">();
  const [conflictNote, setConflictNote] = useState("");
  /** What was answered when the reading of the details was allowed; a match that turns up later isn't among it. */
  const [firstAnswer, setFirstAnswer] = useState<ConflictNotePage>();
  const [recheck, setRecheck] = useState<readonly ReviewHit[]>();
  const [recheckNote, setRecheckNote] = useState("");
  const [recheckAnswered, setRecheckAnswered] = useState<readonly ConflictNotePage[]>([]);
  const [form, setForm] = useState<IntakeForm>();
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState<string>();
  const [isDiscardOpen, setIsDiscardOpen] = useState(false);
  // A ref and not state, because the cleanup below must see the value at the time it runs; a state
  // value would be the one from the render that set up the effect.
  const isOpened = useRef(false);

  const proposal = read?.names?.proposal;
  // Once a client is chosen, the other parties' roles are worked out again in relation to that
  // client.
  const names = proposal && who ? { ...proposal, parties: rolesBeside(who.name, proposal.parties) } : proposal;
  const details = read?.details?.status === "ready" ? read.details.proposal : undefined;
  const isArriving = batches.length > 0 || uploads.some(({ status }) => status === "queued" || status === "uploading");
  // The server can call the files settled while others still wait in the browser, so both sides
  // must be finished.
  const isSettled = read?.settled === true && !isArriving;

  const proven = isSettled ? names?.client?.name : undefined;
  // State is set during render here, so each branch must make its own condition false or React
  // would loop. A proven client is picked only if nothing is. If more files arrive, proven becomes
  // undefined and an untouched automatic pick is withdrawn; when they settle on another name, that
  // one is picked. A different pick by the user is left alone.
  if (!who && proven && !whoPick) {
    setWhoPick(proven);
    setAutoPick(proven);
  } else if (!who && autoPick !== undefined && autoPick === whoPick && autoPick !== proven) {
    setWhoPick("");
    setAutoPick(undefined);
  }

  const checked = who && names ? checkedNames(who.name, names.parties) : [];
  const review = useQuery(backend.conflicts.review, checked.length > 0 ? { organizationId, names: checked } : "skip");
  const matches = who && review ? sameClientHits(review.parties, who.name) : [];
  // A party id counts only together with the decision "existing"; everything that treats the
  // client as existing depends on this value.
  const existingPartyId = matchDecision === "existing" ? who?.existingPartyId : undefined;
  const hits = openHits(review?.parties ?? [], existingPartyId, names?.parties);

  // Built once. Without the check for a form, a later update of the details would overwrite what
  // the user has typed.
  if (details && who && !form) setForm(buildForm(details, who.name));

  const step = stepOf({
    hasNames: names !== undefined,
    isSettled,
    hasClient: who !== undefined,
    isChecked: review !== undefined,
    asksForMatch: matches.length > 0 && matchDecision === undefined,
    isConflictAnswered: firstAnswer !== undefined,
    hasForm: details !== undefined && form !== undefined,
    hasRecheck: recheck !== undefined,
  });

  useEffect(() => {
    if (!matterId) return;
    return () => {
      // The uploads of a matter that is open now are no longer this dialog's to drop.
      if (!isOpened.current) forgetUploads(matterId);
    };
  }, [matterId]);

  /** One call at a time; a failure becomes the sentence above the page's contents. */
  const run = async (area: string, fallback: string, work: () => Promise<void>) => {
    // A second call during a running one is dropped, not queued.
    if (isBusy) return;
    setIsBusy(true);
    await guardAction(work, { area, fallback, onStart: () => setError(undefined), onError: setError });
    setIsBusy(false);
  };

  const typedName = whoOther.trim();
  // A typed name needs at least two characters after trimming: "A " gives an empty name and can't
  // be chosen, "Al" can.
  const chosenName = whoPick === SOMEONE_ELSE ? (typedName.length > 1 ? typedName : "") : whoPick;

  return {
    organizationId,
    members,
    start,
    read,
    names,
    details,
    hasUploads: uploads.length > 0,
    isUploading: uploads.some(({ status }) => status !== "done"),
    step,
    proven,
    who,
    options: names ? clientOptions(names) : [],
    whoPick,
    setWhoPick,
    whoOther,
    setWhoOther,
    canChoose: step === "who" && chosenName !== "",
    chooseClient: () => {
      if (step === "who" && chosenName) setWho({ name: chosenName });
    },
    matches,
    decideMatch: (match?: ReviewHit) => {
      if (match) setWho((before) => before && { ...before, existingPartyId: match.matchedPartyId });
      setMatchDecision(match ? "existing" : "new");
    },
    isExisting: existingPartyId !== undefined,
    checked,
    hits,
    conflictNote,
    setConflictNote,
    answered: firstAnswer?.partyIds ?? [],
    isAnswered: hits.length === 0 || conflictNote.trim() !== "",
    askDetails: () => {
      if (!matterId || !who) return;
      // An answer already recorded is kept as it was, so a retry can't widen it to matches that
      // turned up since.
      const answer = firstAnswer ?? answerPage(conflictNote, hits);
      void run("intake-details", "Tolvo couldn't start reading the files. Try again.", async () => {
        await requestRead({ matterId, stage: "details", clientName: who.name });
        // Set only after the request has succeeded; if it fails, the conflicts page stays open and
        // the user can try again.
        setFirstAnswer(answer);
      });
    },
    retryNames: () => {
      if (!matterId) return;
      void guardAction(() => requestRead({ matterId, stage: "names" }), {
        area: "intake-names",
        fallback: "Tolvo couldn't read the files. Try again.",
        onStart: () => setError(undefined),
        onError: setError,
      });
    },
    // Clearing the client also empties the list of checked names, which stops the conflict query.
    // Notes about the former client's matches go too, while the typed name stays for reuse. With
    // the pick empty, a proven client is picked again.
    backToWho: () => {
      setMatchDecision(undefined);
      setWho(undefined);
      setWhoPick("");
      setConflictNote("");
      setRecheckNote("");
      setRecheckAnswered([]);
    },
    form,
    // Merges into the latest form, so two changes in one event don't undo each other. Before there
    // is a form it does nothing.
    change: (changed: Partial<IntakeForm>) => setForm((before) => before && { ...before, ...changed }),
    recheck,
    recheckNote,
    setRecheckNote,
    backToReview: () => {
      setRecheck(undefined);
      setRecheckNote("");
    },
    canSubmit: !isBusy && form !== undefined && canConfirm(form) && (!recheck || recheckNote.trim() !== ""),
    submit: () => {
      if (!matterId || !form) return;
      const page = recheck && answerPage(recheckNote, recheck);
      // Answers are sent in the order they were given: the first page, earlier rechecks, then the
      // one now open. After one answered recheck that raised another, the next submission carries
      // three pages, provided there was a first answer.
      const pages = [...(firstAnswer ? [firstAnswer] : []), ...recheckAnswered, ...(page ? [page] : [])];
      void run("intake-confirm", "Tolvo couldn't open the matter. Nothing was saved; try again.", async () => {
        const answer = await confirm({ matterId, ...toConfirmArgs(form, existingPartyId, pages) });
        // Conflicts come back as a normal result, not as an error. The answered page is kept, the
        // note is emptied and the new parties are shown for the next round.
        if ("conflicts" in answer) {
          if (page?.note.trim()) setRecheckAnswered([...recheckAnswered, page]);
          setRecheckNote("");
          setRecheck(answer.parties);
          return;
        }
        // Must come before onDone, which may close the dialog: the cleanup would otherwise drop
        // the uploads of the matter just opened.
        isOpened.current = true;
        onDone(answer.matterId);
      });
    },
    isBusy,
    error,
    requestClose: () => {
      if (!isBusy) setIsDiscardOpen(true);
    },
    isDiscardOpen,
    closeDiscard: () => setIsDiscardOpen(false),
    discard: async () => {
      if (!matterId) return;
      // The uploads are dropped before the draft is cancelled. A failed cancel goes to
      // tellFailure, so that onCancelled can still follow.
      forgetUploads(matterId);
      await cancelDraft({ matterId }).catch(tellFailure("intake-cancel", { matterId }, NOT_REMOVED));
      onCancelled();
    },
  };
}

export type Intake = ReturnType<typeof useIntake>;

/**
 * Uploads that are done stay in the list; those in any other state are dismissed one by one after
 * the batches.
 */
function forgetUploads(matterId: Id<"projects">): void {
  discardBatchesFor(matterId);
  for (const { id, status } of getUploads(matterId)) if (status !== "done") dismissUpload(id);
}
