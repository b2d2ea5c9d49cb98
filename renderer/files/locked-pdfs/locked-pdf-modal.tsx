/** Asks for a password and tries it on every file that is still locked. */
import { useAction, useMutation } from "convex/react";
import { Check } from "lucide-react";
import { type FormEvent, useEffect, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import {
  BaseModal,
  errKind,
  ModalCancelButton,
  ModalSubmitButton,
  Paper,
  reportCaught,
  SteadyLabel,
  TextField,
  useModalExit,
} from "../../kit";
import type { LockedPdfFile } from "../../platform/unlock-pdfs";
import { isOpen, isSettled, messageAfterTry, NOTE, type UnlockState } from "./unlock-rules";

/**
 * The dialog picks between this text and the next by how many files it was opened with, not by how
 * many are still locked, so the wording stays the same while files open one by one.
 */
const ONE = "Tolvo stored it but cannot read it until it is unlocked. The password is used once and is not kept.";
const MANY =
  "Tolvo stored them but cannot read them until they are unlocked. Each password you enter is tried on every file still locked, so files with different passwords take one entry each. Passwords are used once and are not kept.";

/**
 * Files and their states are matched by place in the list, so the list must keep its order and
 * length while the dialog is open. The host sees to that by holding the files in its request and
 * not passing on changes of its query.
 */
export function LockedPdfModal(props: {
  files: readonly LockedPdfFile[];
  /** It opened by itself: files that are left locked are not asked about again. */
  asked: boolean;
  /** Nothing is left to ask: another window may have unlocked them, or left them locked. */
  isAnswered: boolean;
  /**
   * Handed to useModalExit and not called directly: the cancel button, a close request, a full
   * success and isAnswered all leave through beginExit.
   */
  onClose: () => void;
}) {
  const { files, isAnswered } = props;
  const unlock = useAction(backend.lockedPdfsNode.unlock);
  const notNow = useMutation(backend.lockedPdfs.notNow);
  const { isExiting, beginExit } = useModalExit(props.onClose);
  // The answer can arrive while the dialog is open, so it is watched here and not just read at the
  // start.
  useEffect(() => {
    if (isAnswered) beginExit();
  }, [isAnswered, beginExit]);
  // One state for each file, at the same place as the file. It is filled on the first render only.
  const [states, setStates] = useState<readonly UnlockState[]>(() => files.map(() => "waiting"));
  const [password, setPassword] = useState("");
  // Undefined means idle. Either value disables the field and both buttons, but only "trying"
  // changes the label of the submit button.
  const [running, setRunning] = useState<"trying" | "leaving">();
  const [message, setMessage] = useState<string>();
  // Files that a further password could still open. One that is unsupported or too large is
  // settled and not counted, though it never opened.
  const left = files.filter((_, place) => !isSettled(states[place] ?? "waiting"));

  const tryPassword = async (event: FormEvent) => {
    event.preventDefault();
    // An empty password or a second submit during a run does nothing. The password is not trimmed,
    // since spaces can belong to it.
    if (running || !password) return;
    setRunning("trying");
    setMessage(undefined);
    // The loop works on its own copy, because `states` keeps the value of this render however
    // often setStates is called. The message below needs the fresh results.
    const next = [...states];
    for (const [place, { _id: documentId }] of files.entries()) {
      if (isSettled(next[place] ?? "waiting")) continue;
      try {
        const answer = await unlock({ documentId, password });
        // A refusal's reason is stored as the state itself, so each reason the backend gives has
        // to be an UnlockState.
        next[place] = answer.ok ? "unlocked" : answer.reason;
      } catch (error) {
        // One failed call does not stop the run. The file becomes "unanswered", which is not
        // settled, so the next try includes it.
        reportCaught("locked-pdf-unlock", errKind(error));
        next[place] = "unanswered";
      }
      // A new array each time, as React skips an update with the same reference. The list thus
      // changes file by file.
      setStates([...next]);
    }
    setRunning(undefined);
    // Undefined only when every file is open. With ["unlocked", "too_large"] a message comes back:
    // the dialog stays, nothing is left to try, and the cancel button reads "Close".
    const outcome = messageAfterTry(next);
    if (!outcome) return beginExit();
    setPassword("");
    setMessage(outcome);
  };
  const leave = async () => {
    // Only a dialog that opened by itself records the refusal, and only for files still left. A
    // failed call is reported and the dialog closes all the same.
    if (props.asked && left.length > 0) {
      setRunning("leaving");
      await notNow({ documentIds: left.map(({ _id }) => _id) }).catch((error) =>
        reportCaught("locked-pdf-not-now", errKind(error)),
      );
    }
    beginExit();
  };
  return (
    <BaseModal
      eyebrow="Password-protected"
      title={files.length === 1 ? "This file needs a password" : `${files.length} files need a password`}
      description={files.length === 1 ? ONE : MANY}
      isExiting={isExiting}
      onRequestClose={beginExit}
      onSubmit={tryPassword}
      footer={
        <>
          <ModalCancelButton onClick={leave} disabled={running !== undefined}>
            <SteadyLabel show={left.length > 0 ? "Not now" : "Close"} labels={["Not now", "Close"]} />
          </ModalCancelButton>
          <ModalSubmitButton disabled={running !== undefined || !password || left.length === 0}>
            <SteadyLabel show={running === "trying" ? "Unlocking…" : "Unlock"} labels={["Unlock", "Unlocking…"]} />
          </ModalSubmitButton>
        </>
      }
    >
      <Paper>
        <ul className="max-h-60 overflow-y-auto">
          {files.map(({ _id, filename, where }, place) => (
            <li key={_id} className="flex items-center gap-3 border-t border-line px-3 py-2 first:border-t-0">
              <span className="min-w-0 flex-1">
                <span className="block truncate" title={filename}>
                  {filename}
                </span>
                {where && <span className="block truncate text-small text-muted">{where}</span>}
              </span>
              <StateNote state={states[place] ?? "waiting"} />
            </li>
          ))}
        </ul>
      </Paper>
      <TextField
        label="Password"
        type="password"
        value={password}
        onChange={setPassword}
        error={message}
        disabled={running !== undefined || left.length === 0}
        data-first-focus=""
        // Browsers and password managers take this field for a sign-in.
        autoComplete="off"
        data-1p-ignore=""
        data-lpignore="true"
        data-bwignore=""
      />
    </BaseModal>
  );
}

/**
 * A waiting file has an empty note and no fade-in, so the animation plays only once a try has
 * given a result.
 */
const StateNote = ({ state }: { state: UnlockState }) => (
  <span
    role="status"
    className={`inline-flex flex-none items-center gap-1.5 text-small ${
      isOpen(state) ? "text-muted" : "font-medium text-danger"
    } ${state === "waiting" ? "" : "animate-fade-in"}`}
  >
    {isOpen(state) && <Check aria-hidden="true" className="icon size-3.5! text-success" />}
    {NOTE[state]}
  </span>
);
