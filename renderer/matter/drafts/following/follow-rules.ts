/** When the viewer switches to the draft that Tolvo is working on: always, after a question, or not at all. */
import { errName, reportCaught } from "../../../kit";
import type { DocumentId, DocumentRecord } from "../../../viewer/document-record";

export type Draft = Pick<DocumentRecord, "_id" | "filename" | "createdAt" | "versionMeta" | "uploadedBy"> &
  Pick<DocumentRecord, "generatedFromChatId" | "generatedFromMessageId">;
export type Candidate = { documentId: DocumentId; filename: string };
export type FollowPref = "always" | "ask";

const PREF_KEY = "tolvo-law.drafts.follow";

export function readDraftFollowPref(): FollowPref {
  try {
    return localStorage.getItem(PREF_KEY) === "always" ? "always" : "ask";
  } catch (error) {
    reportCaught("draft-follow-pref", errName(error));
    return "ask";
  }
}

export function writeDraftFollowPref(pref: FollowPref): void {
  try {
    if (pref === "always") localStorage.setItem(PREF_KEY, pref);
    else localStorage.removeItem(PREF_KEY);
  } catch (error) {
    reportCaught("draft-follow-pref", errName(error));
  }
}

/** What Tolvo writes for a colleague takes nobody away from what they read, unless they are in that chat themselves. */
export const isOwnWork = (
  { versionMeta, uploadedBy, generatedFromChatId }: Draft,
  reader: { userId: string | undefined; chatId: string | undefined },
): boolean =>
  (versionMeta?.actorUserId ?? uploadedBy) === reader.userId ||
  (reader.chatId !== undefined && generatedFromChatId === reader.chatId);

/** The latest revision of any draft; nothing while the list is out. */
export const draftsBaseline = (drafts: readonly Draft[] | undefined): number | undefined =>
  drafts && Math.max(0, ...drafts.map(({ versionMeta }) => versionMeta?.revisedAt ?? 0));

export const newestDraft = <Each extends Pick<Draft, "createdAt">>(drafts: readonly Each[]): Each | undefined =>
  drafts.reduce<Each | undefined>(
    (newest, draft) => (draft.createdAt > (newest?.createdAt ?? -1) ? draft : newest),
    undefined,
  );

/** The draft that the assistant has revised last while another one is open. */
export function draftChangedElsewhere(facts: {
  drafts: readonly Draft[];
  baseline: number | undefined;
  openDocumentId: string;
}): Candidate | undefined {
  const { drafts, baseline, openDocumentId } = facts;
  if (baseline === undefined || !drafts.some(({ _id }) => _id === openDocumentId)) return undefined;
  let latest: Draft | undefined;
  for (const draft of drafts) {
    const { revisedBy, revisedAt = 0 } = draft.versionMeta ?? {};
    if (draft._id === openDocumentId || revisedBy !== "Tolvo") continue;
    if (revisedAt > Math.max(baseline, latest?.versionMeta?.revisedAt ?? 0)) latest = draft;
  }
  return latest && { documentId: latest._id, filename: latest.filename };
}

/** Papers of one turn belong together: whoever reads one has not lost the assistant's thread. */
export function areOfOneTurn(drafts: readonly Draft[], ids: readonly (string | undefined)[]): boolean {
  const turns = new Set(ids.map((id) => drafts.find(({ _id }) => _id === id)?.generatedFromMessageId));
  return turns.size === 1 && !turns.has(undefined);
}

export function draftSwitchDecision(facts: {
  openId: string | undefined;
  candidateId: string;
  pref: FollowPref;
  declined: readonly string[];
  isSameTurn?: boolean;
}): "none" | "open" | "ask" {
  const { openId, candidateId, pref, declined, isSameTurn } = facts;
  if (candidateId === openId) return "none";
  if (!openId || pref === "always") return "open";
  return isSameTurn || declined.includes(candidateId) ? "none" : "ask";
}
