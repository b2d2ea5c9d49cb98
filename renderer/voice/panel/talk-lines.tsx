/*
 * The parts that the floating panel and the header panel have in common: the state label, the
 * lines and the button that closes a problem. A problem takes the place of the lines and of the
 * waiting text. Everything is drawn from the view; the only thing done to the page afterwards is
 * scrolling to the end.
 */
import { useLayoutEffect, useRef } from "react";
import { CloseIcon, ToolbarIconButton } from "../../kit";
import type { VoiceBarView } from "./voice-bar";

/** What was said, its newest words in view and in full ink; or what went wrong. */
export function TalkLines(props: {
  view: Pick<VoiceBarView, "lines" | "problem">;
  /** Stands there until somebody speaks. */
  waiting: string;
  /**
   * Has to limit the height, or the box grows with its lines and there is nothing to scroll.
   */
  className: string;
}) {
  const { lines, problem } = props.view;
  const box = useRef<HTMLDivElement>(null);
  // Undefined when there are no lines, which brings up the waiting text. Below it is compared by
  // identity to pick the one line in full ink.
  const newest = lines.at(-1);
  // biome-ignore lint/correctness/useExhaustiveDependencies: every new word moves the end
  useLayoutEffect(() => {
    // A line that is still being heard grows without changing the number of lines, so its text is
    // watched as well.
    if (box.current) box.current.scrollTop = box.current.scrollHeight;
  }, [lines.length, newest?.text]);
  return (
    <div ref={box} className={`overflow-y-auto [scrollbar-width:none] ${props.className}`}>
      {problem ? (
        <p className="text-danger">{problem.text}</p>
      ) : (
        lines.map((line) => (
          <p key={`${line.role} ${line.turnId}`} dir="auto" className={line === newest ? "" : "text-muted"}>
            <strong className="font-semibold">{line.role === "user" ? "You: " : "Tolvo: "}</strong>
            {line.text}
            {line.interrupted && " (cut off)"}
            {line.live && line.role === "user" && (
              <span aria-hidden="true" className="animate-wait text-accent">
                |
              </span>
            )}
          </p>
        ))
      )}
      {!problem && !newest && <p className="text-muted italic">{props.waiting}, and speak.</p>}
    </div>
  );
}

/** What went wrong may lie over what somebody wants to write. */
export const CloseProblem = ({ problem }: { problem: NonNullable<VoiceBarView["problem"]> }) => (
  <ToolbarIconButton label="Close" onClick={problem.close}>
    <CloseIcon />
  </ToolbarIconButton>
);

/**
 * `min-w-0` lets the label shrink below the width of its text; without it `truncate` would not
 * cut, and the buttons beside it would be pushed out.
 */
export const TalkLabel = ({ view: { hot, label } }: { view: Pick<VoiceBarView, "hot" | "label"> }) => (
  <p className="flex min-w-0 flex-1 items-center gap-2 font-mono text-stamp font-medium tracking-[0.04em] text-muted uppercase">
    {hot && <span aria-hidden="true" className="size-2 flex-none animate-wait rounded-full bg-danger" />}
    <span className="truncate">{label}</span>
  </p>
);
