/** What a reply says while nothing new comes: “Working…”, that it reasons, or after 20 s that it still goes on. */
import { type ReactNode, useEffect, useRef, useState } from "react";
import { SteadyLabel } from "../../kit";
import { useModelActivity, useModelReasoning, useModelRetry } from "../turn/model-activity";
import { WorkingWave } from "./working-wave";

/** After this long without a new word, the caret gives way to a line that says what goes on. */
export const CARET_IDLE_MS = 2000;
/**
 * Full seconds of silence before either the retry line or the reasoning line may appear; both use
 * this limit.
 */
const REASONING_AFTER_S = 5;
const LONG_STEP_AFTER_S = 20;
/**
 * Characters kept from the end of a long note; the leading "…" comes on top of them.
 */
const NOTE_LINE_CHARS = 220;

/** Marks the end of growing text; each new `tick` shows it again. */
export function StreamCaret({ tick }: { tick: number }) {
  // Holds the tick whose wait ran out, not a flag. With idleTick 7 and tick 7 the caret is gone;
  // when tick 8 arrives the two differ, so the caret is back in that same render and nothing has
  // to be reset.
  const [idleTick, setIdleTick] = useState<number>();
  useEffect(() => {
    const timer = setTimeout(() => setIdleTick(tick), CARET_IDLE_MS);
    // Each new tick cancels the timer of the one before, so only a tick that stood unchanged for
    // the whole wait is ever recorded.
    return () => clearTimeout(timer);
  }, [tick]);
  return idleTick === tick ? null : <span aria-hidden="true" className="stream-caret" />;
}

type StallHintProps = {
  /** Changes with everything that the reply gains. */
  fingerprint: string;
  chatId: string;
  isWaitingOnUser: boolean;
  showWorking: boolean;
  /** Its step shows by itself that it runs. */
  isStepRunning: boolean;
  hasTextTail: boolean;
  workingLabel: string;
};

/**
 * Shows one line at most, and the order of the checks decides which: retry goes before reasoning,
 * and both go before the plain notice of a long step. A short silence falls through to the working
 * label or to nothing.
 */
export function StallHint(props: StallHintProps) {
  const { changedAt, now } = useStall(props.fingerprint);
  const isReasoning = useModelActivity(props.chatId);
  const isRetrying = useModelRetry(props.chatId, changedAt);
  const notes = useModelReasoning(props.chatId, changedAt);
  const stalledMs = now - changedAt;
  const seconds = Math.floor(stalledMs / 1000);
  // Minutes appear from 60 s on: 59 gives "59s", 75 gives "1m 15s".
  const label = seconds < 60 ? `${seconds}s` : `${Math.floor(seconds / 60)}m ${seconds % 60}s`;

  if (isRetrying && seconds >= REASONING_AFTER_S) {
    return (
      <WorkingLine isStill={props.isStepRunning}>
        The model isn't answering. Tolvo is trying again ({label})…
      </WorkingLine>
    );
  }
  if (isReasoning && seconds >= REASONING_AFTER_S) {
    return (
      <div className="grid gap-2">
        <WorkingLine isStill={props.isStepRunning}>Reasoning — thinking through this step ({label})…</WorkingLine>
        {notes && <ReasoningNotes text={notes} />}
      </div>
    );
  }
  // Returns in either case, so the code below deals only with silences shorter than this limit.
  if (seconds >= LONG_STEP_AFTER_S) {
    if (props.isWaitingOnUser) return <p className="text-ui text-muted">Waiting on your answers.</p>;
    return (
      <WorkingLine isStill={props.isStepRunning}>
        Still going — {label} on this step. Deep analysis and long documents can run quietly for a few minutes.
      </WorkingLine>
    );
  }
  // Uses the same limit as StreamCaret, so this line takes over when the caret goes. The clock
  // here moves once a second, so the line may follow up to about a second later.
  const isIdleText = props.hasTextTail && stalledMs >= CARET_IDLE_MS;
  if (props.isWaitingOnUser || !(props.showWorking || isIdleText)) return null;
  return <WorkingLine>{props.workingLabel}</WorkingLine>;
}

/**
 * Measures how long the fingerprint has stayed the same. The interval's state change redraws the
 * component every second, which is what makes the shown time count up.
 */
function useStall(fingerprint: string): { changedAt: number; now: number } {
  const last = useRef({ fingerprint, changedAt: Date.now() });
  // Set while rendering and not in an effect, so the render that brings a new fingerprint already
  // counts from zero and doesn't flash the old hint once more.
  if (last.current.fingerprint !== fingerprint) last.current = { fingerprint, changedAt: Date.now() };
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), 1000);
    return () => clearInterval(timer);
  }, []);
  const { changedAt } = last.current;
  // The clock state can lag behind a change: last set at 10,000 and changed at 10,600, the
  // difference would be -600. Taking the larger value makes it 0.
  return { changedAt, now: Math.max(now, changedAt) };
}

const WorkingLine = ({ isStill, children }: { isStill?: boolean; children: ReactNode }) => (
  <p className="flex items-baseline gap-2.5 text-ui text-muted">
    {!isStill && <WorkingWave />}
    <span>{children}</span>
  </p>
);

/** The model's own notes, one line of them until the reader wants more. */
function ReasoningNotes({ text }: { text: string }) {
  const [isOpen, setIsOpen] = useState(false);
  const box = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: new text moves the end that the reader follows
  useEffect(() => {
    // Runs on new text and on opening. While the notes are closed the box isn't drawn, the ref is
    // null and nothing happens.
    box.current?.scrollTo({ top: box.current.scrollHeight });
  }, [text, isOpen]);
  const line = latestNoteLine(text);
  return (
    <div className="text-ui text-muted">
      {!isOpen && line && (
        <p className="line-clamp-3" title={line}>
          {line}
        </p>
      )}
      <button
        type="button"
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
        className="inline-flex min-h-6 items-center gap-1.5 font-medium text-soft hover:text-ink"
      >
        <span aria-hidden="true" className={`transition-transform duration-(--fast) ${isOpen ? "rotate-90" : ""}`}>
          ▸
        </span>
        <SteadyLabel
          show={isOpen ? "Hide working notes" : "Working notes"}
          labels={["Working notes", "Hide working notes"]}
        />
      </button>
      {isOpen && (
        <div className="mt-1 rounded-card border border-line bg-surface px-3.5 py-2.5">
          <p className="mb-1.5 text-small">
            Working notes while it thinks — not the answer, and they can change or be wrong.
          </p>
          <div ref={box} className="max-h-56 overflow-y-auto break-words whitespace-pre-wrap">
            {text}
          </div>
        </div>
      )}
    </div>
  );
}

/**
 * Gives the last line that isn't blank, or "" when there is none, and then ReasoningNotes leaves
 * the preview out. A line of 300 characters comes back as "…" and its last 220, because the newest
 * words stand at the end.
 */
export function latestNoteLine(text: string): string {
  const lines = text.split(/[\r\n]+/).map((line) => line.trim());
  const line = lines.findLast(Boolean) ?? "";
  return line.length > NOTE_LINE_CHARS ? `…${line.slice(-NOTE_LINE_CHARS)}` : line;
}
