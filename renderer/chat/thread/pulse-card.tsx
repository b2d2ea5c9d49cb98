/** The card “How is Tolvo doing for you?”: a rating from 1 to 5 with a comment if wanted, or “Not now”. */
import { useMutation } from "convex/react";
import { type KeyboardEvent, useEffect, useId, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { PlainButton, PrimaryButton, reportOnly, SteadyLabel, useLatest } from "../../kit";
import { usePlatform } from "../../platform/platform";
import { commandKey } from "../../platform/shortcuts";
import type { ChatId } from "../turn/turn-writers";
import type { Pulse } from "./use-pulse";

/**
 * `as const` makes `Score` the union of 1 to 5. None of these is falsy, so a plain truth test on
 * the score tells whether one was picked.
 */
const SCORES = [1, 2, 3, 4, 5] as const;
type Score = (typeof SCORES)[number];
const THANKS_MS = 1600;

/**
 * Moves through three stages: the bare row of scores, then the comment field and buttons once a
 * score is picked, then the thanks. The card does not remove itself; it calls `onDone` after the
 * thanks, after a failed send, or at once when put off.
 */
export function PulseCard({ chatId, trigger, onDone }: Pulse & { chatId: ChatId; onDone: () => void }) {
  const { host } = usePlatform();
  const respond = useMutation(backend.pulse.respond);
  const dismiss = useMutation(backend.pulse.dismiss);
  const [score, setScore] = useState<Score>();
  const [typed, setTyped] = useState("");
  const [isBusy, setIsBusy] = useState(false);
  const [isThanked, setIsThanked] = useState(false);
  // Lets the timer call the newest `onDone`. With the function itself as a dependency, a parent
  // that passes a new one on each render would start the wait over.
  const done = useLatest(onDone);
  useEffect(() => {
    if (!isThanked) return;
    const timer = setTimeout(() => done.current(), THANKS_MS);
    // If the card goes before the 1600 ms are over, `onDone` is not called.
    return () => clearTimeout(timer);
  }, [isThanked, done]);

  // Only spaces count as no comment, while the field itself keeps `typed` untrimmed so that a
  // space can be typed at the end.
  const comment = typed.trim();
  const send = async () => {
    // The keyboard shortcut does not pass through the disabled button, so a send that is already
    // running has to be stopped here as well.
    if (!score || isBusy) return;
    setIsBusy(true);
    const rating = { chatId, score, trigger, platform: host.kind, appVersion: host.appVersion };
    try {
      // Without a comment the field is left out altogether, not sent as an empty string.
      await respond(comment ? { ...rating, comment } : rating);
      setIsThanked(true);
    } catch (error) {
      reportOnly("pulse-respond", { chatId })(error);
      // A failed send is reported and closes the card without thanks.
      onDone();
    }
    setIsBusy(false);
  };
  // Closes the card without waiting for the server, and a failure is only reported. "Not now"
  // passes false, "Don’t ask again" passes true.
  const putOff = (forever: boolean) => {
    dismiss({ forever }).catch(reportOnly("pulse-dismiss", { chatId }));
    onDone();
  };
  // Follows all the hooks, which must run in the same order on every render.
  if (isThanked) {
    return (
      <p role="status" className="rounded-card border border-line bg-surface px-4 py-3">
        Thank you. That goes straight to the people building Tolvo.
      </p>
    );
  }
  const label = comment ? "Send" : "Send rating";
  return (
    <section aria-labelledby="pulse" className="grid gap-3 rounded-card border border-line bg-surface px-4 py-3">
      <div>
        <div className="flex items-center justify-between gap-3">
          <h3 id="pulse" className="font-semibold">
            How is Tolvo doing for you?
          </h3>
          <PlainButton size="xs" onClick={() => putOff(false)}>
            Not now
          </PlainButton>
        </div>
        <p className="text-ui text-muted">One tap. A line or two if you have it.</p>
      </div>
      <ScoreRow score={score} onPick={setScore} />
      {score && (
        <>
          <Comment
            score={score}
            value={typed}
            onChange={setTyped}
            onKeyDown={(press) => press.key === "Enter" && (press.metaKey || press.ctrlKey) && void send()}
          />
          <div className="flex items-center gap-2">
            <PlainButton size="sm" className="mr-auto -ml-2.5" onClick={() => putOff(true)}>
              Don’t ask again
            </PlainButton>
            <span className="hidden text-small text-muted lg:inline">{commandKey("↵")}</span>
            <PrimaryButton size="sm" disabled={isBusy} onClick={send}>
              <SteadyLabel show={isBusy ? "Sending" : label} labels={["Send", "Send rating", "Sending"]} />
            </PrimaryButton>
          </div>
        </>
      )}
    </section>
  );
}

/**
 * The default of 0 lies below every score, so nothing is pressed or filled before the first pick.
 * With 3 picked, 1 and 2 get the soft fill, 3 the strong one, and 4 and 5 stay plain.
 */
function ScoreRow({ score = 0, onPick }: { score?: number; onPick: (score: Score) => void }) {
  return (
    <div className="max-w-80">
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset would bring a frame and a legend of its own */}
      <div role="group" aria-label="Rating from 1 to 5" className="flex">
        {SCORES.map((each) => (
          <button
            key={each}
            type="button"
            aria-label={`${each} of 5`}
            aria-pressed={each === score}
            onClick={() => onPick(each)}
            className={`relative h-8 flex-1 border border-line-strong font-medium not-first:-ml-px first:rounded-l-control last:rounded-r-control focus-visible:z-1 ${
              each === score ? "bg-action text-on-action" : each < score ? "bg-action-soft" : "hover:bg-sunken"
            }`}
          >
            {each}
          </button>
        ))}
      </div>
      <div className="mt-1 flex justify-between text-small text-muted">
        <span>Not well</span>
        <span>Very well</span>
      </div>
    </div>
  );
}

function Comment(props: {
  score: Score;
  value: string;
  onChange: (value: string) => void;
  onKeyDown: (press: KeyboardEvent) => void;
}) {
  // Ties the label to its field with an id that no other instance shares.
  const id = useId();
  const { score } = props;
  // The question follows the score: 1 and 2 ask what went wrong, 3 what would be better, 4 and 5
  // what works. Another pick changes only the question, since the words are held by the card.
  // `data-draft-field` is one of the marks by which `holdsUserState` in message-row.tsx keeps a
  // row drawn.
  return (
    <div className="grid gap-1.5">
      <label htmlFor={id} className="text-ui font-semibold">
        {score <= 2 ? "What went wrong?" : score === 3 ? "What would make it better?" : "What’s working?"}
      </label>
      <textarea
        id={id}
        // biome-ignore lint/a11y/noAutofocus: the tap on a number asks for it
        autoFocus
        data-draft-field=""
        rows={3}
        placeholder="Optional. Anything you noticed, good or bad."
        value={props.value}
        onChange={(event) => props.onChange(event.target.value)}
        onKeyDown={props.onKeyDown}
        className="w-full resize-y rounded-control border border-line-field bg-surface px-3 py-2 focus:outline-2 focus:-outline-offset-1 focus:outline-focus"
      />
    </div>
  );
}
