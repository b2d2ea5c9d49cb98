/** Sends the user's words to the web. Names of people close to the matter leave only when the user says so. */
import { type ReactNode, useState } from "react";
import { ConfirmModal, describeMutationError, type ReportIds } from "../../kit";
import { useSay } from "../../platform/firm";
import { whyLabel } from "./web-search-words";

/**
 * What stopped the words: a reason for the whole, and each name found, with the key that allows
 * it.
 */
type Held = { reason: string; hits: readonly { text: string; why: string; confirmKey: string }[] };
/**
 * Told apart by the presence of a key, so a Sent type must have neither "refused" nor
 * "needsConfirmation" among its own.
 */
export type SendAnswer<Sent> = Sent | { refused: string } | { needsConfirmation: Held };
/**
 * Called without keys at first, and with the keys of the listed names once the user agrees.
 */
type Request<Sent> = (confirmKeys?: string[]) => Promise<SendAnswer<Sent>>;

type ConfirmedSend<Sent> = {
  isBusy: boolean;
  /** Why the words were not sent. */
  problem?: string;
  send: (area: string, request: Request<Sent>) => Promise<void>;
  /** Any other request of the same control, which then waits for this one. */
  run: (area: string, request: () => Promise<unknown>) => Promise<void>;
  dialog: ReactNode;
};

/**
 * Gives a control its sending state and the dialog to render. An answer that asks for confirmation
 * parks the request in held, which brings up the dialog; confirming calls the same request again
 * with the keys.
 */
export function useConfirmedSend<Sent extends object>(
  ids: ReportIds,
  onSent: (answer: Sent) => void,
): ConfirmedSend<Sent> {
  const say = useSay();
  const [isBusy, setIsBusy] = useState(false);
  const [problem, setProblem] = useState<string>();
  const [held, setHeld] = useState<Held & { request: Request<Sent> }>();

  /** Whether the words are dealt with: sent, or refused for good. */
  const take = (answer: SendAnswer<Sent>, request: Request<Sent>): boolean => {
    if ("needsConfirmation" in answer) {
      // The request is kept as the closure it was, so confirming sends the words that were
      // checked, whatever has been typed since.
      setHeld({ ...answer.needsConfirmation, request });
      return false;
    }
    // A refusal is an ordinary answer, shown in the server's words; a thrown error goes through
    // describeMutationError in run instead.
    if ("refused" in answer) setProblem(answer.refused);
    else onSent(answer);
    return true;
  };
  // Shared by send and other requests, so one control has one request under way and one problem
  // showing. A call made while busy is dropped, not queued.
  const run = async (area: string, request: () => Promise<unknown>) => {
    if (isBusy) return;
    setIsBusy(true);
    setProblem(undefined);
    try {
      await request();
    } catch (failure) {
      setProblem(describeMutationError(area, failure, ids));
    } finally {
      setIsBusy(false);
    }
  };
  return {
    isBusy,
    problem,
    run,
    send: (area, request) => run(area, async () => take(await request(), request)),
    dialog: held && (
      <ConfirmModal
        open
        title="Send this search anyway?"
        confirmLabel="Search anyway"
        body={
          <>
            <p>{held.reason}</p>
            <ul className="my-3 grid gap-1">
              {held.hits.map(({ text, why, confirmKey }) => (
                <li key={confirmKey}>
                  <strong className="font-semibold">{text}</strong> — {say(whyLabel(why))}
                </li>
              ))}
            </ul>
            <p className="text-ui text-muted">Your choice is saved in this search's log.</p>
          </>
        }
        onConfirm={async () => take(await held.request(held.hits.map(({ confirmKey }) => confirmKey)), held.request)}
        onClose={() => setHeld(undefined)}
      />
    ),
  };
}
