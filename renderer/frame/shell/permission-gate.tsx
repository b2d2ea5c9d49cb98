/*
 * Keeps a queue of permission requests and shows the first one as a modal. Requests enter from a
 * live subscription and from the list of those still pending, and leave when the user answers or
 * when the assistant reports them over. An answer goes back through the api under the request's
 * id. Once the queue is empty, a note tells of the request that ended last without an answer,
 * until it is closed.
 */
import { type MouseEvent, useEffect, useState } from "react";
import type { PermissionOver, PermissionRequest } from "../../../bridge/records";
import { BaseModal, ModalCancelButton, PrimaryButton, reportError, SecondaryButton, useModalExit } from "../../kit";
import { useSay } from "../../platform/firm";
import { describeRequest, hintFor, subjectOf } from "./permission-request";

/** Puts the assistant's requests for permission to the user, one after the other. */
export function AgentPermissionGate() {
  const [waiting, setWaiting] = useState<PermissionRequest[]>([]);
  // Holds only the latest ended request. With A and B waiting, the end of B leaves A on the
  // screen, and the note about B shows after A is settled.
  const [over, setOver] = useState<PermissionOver>();
  useEffect(() => {
    const add = (asked: PermissionRequest[]) =>
      setWaiting((requests) => {
        // A request can come both by the subscription and in the pending list. The check runs
        // inside the state updater, so it sees the queue as it is then and not as it was when the
        // effect ran.
        const known = new Set(requests.map(({ requestId }) => requestId));
        return [...requests, ...asked.filter(({ requestId }) => !known.has(requestId))];
      });
    // Subscribed before the pending list is asked for, so that a request made in between is not
    // missed.
    const stop = api.agent.onPermissionRequest((request) => add([request]));
    // The assistant goes on waiting while the window is loaded anew.
    api.agent.pendingPermissions().then(add, (error) => reportError("agent-permission-broker", error));
    const stopOver = api.agent.onPermissionOver((ended) => {
      // Filters by id, since the ended request need not be the one on the screen.
      setWaiting((requests) => requests.filter(({ requestId }) => requestId !== ended.requestId));
      setOver(ended);
    });
    return () => {
      stop();
      stopOver();
    };
  }, []);
  const request = waiting[0];
  if (!request) return over ? <OverNote key={over.requestId} over={over} onClose={() => setOver(undefined)} /> : null;
  const settle = (isApproved: boolean, always = false) => {
    // Taken off the queue before the answer is sent, so the next question shows at once. If
    // sending fails, that is reported and the question does not come back.
    setWaiting((requests) => requests.filter(({ requestId }) => requestId !== request.requestId));
    api.agent
      .respondPermission(request.requestId, isApproved, always)
      .catch((error) => reportError("agent-permission-broker", error));
  };
  // The key mounts a new modal for each request, so that the exit state of one is not carried into
  // the next.
  return <PermissionModal key={request.requestId} request={request} onSettle={settle} />;
}

/**
 * The satisfies clause makes the type check fail when a new reason for ending has no sentence
 * here.
 */
const OVER = {
  unanswered: "Tolvo asked for permission, and nobody answered for five minutes. It goes on without.",
  stopped: "Tolvo no longer needs the permission that it asked for: its answer has ended.",
} satisfies Record<PermissionOver["why"], string>;

/** Stands where the question stood, so that nobody looks for it. */
const OverNote = ({ over, onClose }: { over: PermissionOver; onClose: () => void }) => (
  <div
    role="status"
    className="fixed top-26 left-1/2 z-100 flex w-[min(440px,100%-32px)] -translate-x-1/2 items-center gap-4 rounded-card border border-line bg-surface px-4 py-3 text-ui shadow-menu"
  >
    <p className="flex-1">{OVER[over.why]}</p>
    <SecondaryButton size="sm" onClick={onClose}>
      Close
    </SecondaryButton>
  </div>
);

type PermissionModalProps = { request: PermissionRequest; onSettle: (isApproved: boolean, always?: boolean) => void };

/**
 * Denying and closing both run beginExit, while the two allowing buttons settle directly. A press
 * by keyboard gives a click with detail 0, so it passes the check that stops the second click of a
 * double click.
 */
export function PermissionModal({ request, onSettle }: PermissionModalProps) {
  const say = useSay();
  const { isExiting, beginExit } = useModalExit(() => onSettle(false));
  const subject = subjectOf(request);
  // The next question stands where this one stood: the second half of a double click must not allow it unseen.
  const allow = (always: boolean) => (press: MouseEvent) => press.detail < 2 && onSettle(true, always);
  return (
    <BaseModal
      zIndex={210}
      title="Tolvo is asking for permission"
      description={describeRequest(request)}
      isExiting={isExiting}
      onRequestClose={beginExit}
      footer={
        <>
          <ModalCancelButton onClick={beginExit}>Deny</ModalCancelButton>
          {request.site && <SecondaryButton onClick={allow(true)}>Always for this matter</SecondaryButton>}
          <PrimaryButton tone="amber" onClick={allow(false)}>
            Allow once
          </PrimaryButton>
        </>
      }
    >
      {subject && (
        <pre className="max-h-60 overflow-y-auto rounded-control border border-line bg-sunken px-3 py-2 font-mono text-small wrap-anywhere whitespace-pre-wrap">
          {subject}
        </pre>
      )}
      {/* Of a file it names the path, which is read as it is. */}
      {request.reason && <p>{request.tool === "writeFile" ? request.reason : say(request.reason)}</p>}
      {request.site && (
        <p className="text-ui text-soft">
          Always for this matter: Tolvo reads any page on{" "}
          <strong className="font-semibold text-ink">{request.site}</strong> in this matter without asking again. Other
          sites still ask.
        </p>
      )}
      <p className="text-small text-muted">{hintFor(request)}</p>
    </BaseModal>
  );
}
