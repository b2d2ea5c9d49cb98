/** What an answer is based on while documents of the matter are still being read or are on their way. */
import { isBeingRead, isKeptUnread, isUnread } from "../../../shared/documents/being-read";
import type { ChatMessage } from "../message/message-text";

export type ImportBanner = {
  busy: number;
  total: number;
  /** Nothing streams; the turn waits for the documents; the turn has begun without them. */
  phase: "idle" | "waiting" | "started";
  showButton: boolean;
  text: string;
};

export function importBannerState(facts: {
  documents?: readonly (Parameters<typeof isKeptUnread>[0] & { source?: string })[];
  streaming: boolean;
  streamingContent?: ChatMessage["content"];
  /** The user can tell the waiting turn to go on. */
  canProceed: boolean;
  /** The user has chosen not to wait. */
  overrideActive: boolean;
  uploading?: number;
}): ImportBanner | undefined {
  const { overrideActive, uploading = 0 } = facts;
  const own = (facts.documents ?? []).filter(({ status, source }) => status !== "deleted" && source !== "generated");
  const total = own.length;
  const busy = own.filter(isBeingRead).length;
  if (busy === 0 && uploading === 0) return undefined;

  // Nor is ready what failed, or waits for somebody's OK.
  const hasWords = own.filter((each) => !isBeingRead(each) && !isUnread(each) && !isKeptUnread(each));
  const ready = `${hasWords.length.toLocaleString()} ready`;
  const counts = [
    ready,
    ...(busy > 0 ? [`${busy.toLocaleString()} being read`] : []),
    ...(uploading > 0 ? [`${uploading.toLocaleString()} still uploading`] : []),
  ].join(" · ");
  const beingRead = busy === 1 ? "the one being read" : `the ${busy.toLocaleString()} being read`;
  const tail = uploading > 0 ? " Files still uploading aren't included until they land." : "";
  const state = { busy, total, showButton: false };
  if (!facts.streaming) {
    return { ...state, phase: "idle", text: `${counts}. ${whileIdle(busy, beingRead, overrideActive)}${tail}` };
  }
  if (busy > 0 && importGateBlock(facts.streamingContent)?.status === "running" && !overrideActive) {
    const text = `Finishing ${beingRead} before starting · ${ready}.${tail}`;
    return { ...state, phase: "waiting", showButton: facts.canProceed, text };
  }
  const unread = busy > 0 ? `the ${busy.toLocaleString()} it didn't read` : "anything it didn't read";
  return { ...state, phase: "started", text: `Started with the ${ready} — the answer names ${unread}.${tail}` };
}

function whileIdle(busy: number, beingRead: string, overrideActive: boolean): string {
  if (busy === 0) return "Ask anytime — Tolvo answers from what's on file.";
  if (overrideActive) return "You chose not to wait — answers name what wasn't read.";
  return `Ask anytime — Tolvo finishes ${beingRead} first, then answers from what's on file.`;
}

/** The step with which a turn waits for documents. */
function importGateBlock(content: ChatMessage["content"] | undefined) {
  if (!Array.isArray(content)) return undefined;
  return content.findLast((block) => block.type === "tool_call" && block.toolName === "waitForImports") as
    | Extract<(typeof content)[number], { type: "tool_call" }>
    | undefined;
}
