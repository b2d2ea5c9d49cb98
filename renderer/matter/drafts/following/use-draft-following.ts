/** Keeps the viewer on the draft that the assistant is working on: by itself, or after a question. */
import { useEffect, useMemo, useRef, useState } from "react";
import { useLatest } from "../../../kit";
import { useTypingPause } from "../../../platform/typing-pause";
import type { DocumentId } from "../../../viewer/document-record";
import {
  areOfOneTurn,
  type Candidate,
  type Draft,
  draftChangedElsewhere,
  draftSwitchDecision,
  draftsBaseline,
  type FollowPref,
  isOwnWork,
  newestDraft,
  readDraftFollowPref,
  writeDraftFollowPref,
} from "./follow-rules";

type Options = {
  /** The matter's generated documents; undefined while they load. */
  drafts: readonly Draft[] | undefined;
  userId: string | undefined;
  chatId: string | undefined;
  openId: string | undefined;
  onOpen: (documentId: DocumentId) => void;
};

/** What somebody else has saved is no draft of the assistant's. */
const isByTolvo = ({ versionMeta }: Draft) => (versionMeta?.revisedBy ?? "Tolvo") === "Tolvo";

export function useDraftFollowing(options: Options) {
  const { drafts, userId, chatId, openId } = options;
  const own = useMemo(
    () => drafts?.filter((draft) => draft._id === openId || isOwnWork(draft, { userId, chatId })),
    [drafts, userId, chatId, openId],
  );
  const latest = useLatest(options);
  const [pref, setPref] = useState(readDraftFollowPref);
  const [question, setQuestion] = useState<Candidate>();
  const [switched, setSwitched] = useState<{ to: string; from: DocumentId; filename?: string }>();
  /** Opens once nobody types: the words that somebody is writing in the open draft would go nowhere. */
  const [due, setDue] = useState<Candidate>();
  const declined = useRef<{ openId?: string; ids: string[] }>({ ids: [] });

  const nameOf = (id: string | undefined) => drafts?.find(({ _id }) => _id === id)?.filename;
  const choosePref = (next: FollowPref) => {
    setPref(next);
    writeDraftFollowPref(next);
  };
  const offer = useLatest((candidate: Candidate) => {
    if (declined.current.openId !== openId) declined.current = { openId, ids: [] };
    const candidateId = candidate.documentId;
    const isSameTurn = areOfOneTurn(drafts ?? [], [openId, candidateId]);
    const decision = draftSwitchDecision({ openId, candidateId, pref, declined: declined.current.ids, isSameTurn });
    if (decision === "ask") setQuestion(candidate);
    if (decision !== "open") return;
    if (openId) setDue(candidate);
    else options.onOpen(candidateId);
  });
  useTypingPause(due?.documentId, 0, () => {
    setDue(undefined);
    if (!due || due.documentId === openId) return;
    if (openId) setSwitched({ to: due.documentId, from: openId as DocumentId, filename: nameOf(openId) });
    options.onOpen(due.documentId);
  });

  // A draft that is newer than all that were there when this screen was opened, and than the one offered last.
  const newestKnown = useRef<number>(undefined);
  if (drafts) newestKnown.current ??= newestDraft(drafts)?.createdAt ?? 0;
  const newest = own && newestDraft(own.filter(isByTolvo));
  useEffect(() => {
    if (!newest || newest.createdAt <= (newestKnown.current ?? Number.POSITIVE_INFINITY)) return;
    // Whoever has opened it by hand knows it.
    const isKnown = newest._id === openId;
    if (!chatId && !isKnown) return;
    newestKnown.current = newest.createdAt;
    if (!isKnown) offer.current({ documentId: newest._id, filename: newest.filename || "a new draft" });
  }, [chatId, openId, newest, offer]);

  // A draft that was revised while another one is open.
  const revisions = useRef<{ openId: string; at: number }>(undefined);
  const lastRevised = useRef<string>(undefined);
  useEffect(() => {
    const at = draftsBaseline(drafts);
    if (!openId || !own || at === undefined) return;
    if (revisions.current?.openId !== openId) revisions.current = { openId, at };
    const facts = { drafts: own, baseline: revisions.current.at, openDocumentId: openId };
    const candidate = draftChangedElsewhere(facts);
    if (candidate?.documentId === lastRevised.current) return;
    lastRevised.current = candidate?.documentId;
    if (candidate) offer.current(candidate);
  }, [drafts, own, openId, offer]);

  // Whoever has opened it meanwhile, by a link or a notice, is asked no more.
  if (question && question.documentId === openId) setQuestion(undefined);
  const isSwitched = switched !== undefined && switched.to === openId;
  return {
    question: question && {
      filename: question.filename,
      openFilename: nameOf(openId),
      onSwitch: () => {
        latest.current.onOpen(question.documentId);
        setQuestion(undefined);
      },
      onAlways: () => {
        choosePref("always");
        latest.current.onOpen(question.documentId);
        setQuestion(undefined);
      },
      onStay: () => {
        declined.current.ids.push(question.documentId);
        const at = draftsBaseline(drafts);
        if (openId && at !== undefined) revisions.current = { openId, at };
        setQuestion(undefined);
      },
    },
    /** For the viewer: what was being read before it went along by itself. */
    notice: {
      switchedFrom: isSwitched ? { documentId: switched.from, filename: switched.filename } : undefined,
      onGoBack: () => {
        setSwitched(undefined);
        if (switched) latest.current.onOpen(switched.from);
      },
      onStopSwitching: () => {
        choosePref("ask");
        setDue(undefined);
        setSwitched(undefined);
      },
    },
  };
}
