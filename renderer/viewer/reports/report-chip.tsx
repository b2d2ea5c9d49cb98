/*
 * Draws a status dot beside a short text, coloured by one tone that sets both, as a button when
 * there is something to click and as plain text otherwise.
 */
import type { ReactNode } from "react";
import { StatusDot } from "../../kit";

const TONE = {
  green: { dot: "good", text: "text-success" },
  amber: { dot: "waits", text: "text-accent-ink" },
  red: { dot: "bad", text: "text-danger" },
  grey: { dot: "quiet", text: "text-muted" },
} as const;

/**
 * Taken from the keys of `TONE`, so a tone can't be named without having its dot and text colour.
 */
export type ChipTone = keyof typeof TONE;

/** A verdict in a few words. With an action it is a button; `short` stands in narrow title bars. */
export function ReportChip(props: {
  tone: ChipTone;
  busy?: boolean;
  tip?: string;
  short?: string;
  onClick?: (() => void) | undefined;
  children: ReactNode;
}) {
  const { tone, short, onClick } = props;
  // With `short`, both texts are rendered and the width of the viewer container, not of the
  // window, decides which one is displayed.
  const content = (
    <>
      <StatusDot tone={TONE[tone].dot} busy={props.busy} />
      {short ? (
        <>
          <span className="@max-lg/viewer:hidden">{props.children}</span>
          <span className="hidden @max-lg/viewer:inline">{short}</span>
        </>
      ) : (
        <span>{props.children}</span>
      )}
    </>
  );
  const look = `inline-flex min-h-6 min-w-0 items-center gap-1.5 text-small font-medium whitespace-nowrap ${TONE[tone].text}`;
  return onClick ? (
    <button
      type="button"
      data-tip={props.tip}
      onClick={onClick}
      className={`${look} underline-offset-3 hover:underline`}
    >
      {content}
    </button>
  ) : (
    <span data-tip={props.tip} className={look}>
      {content}
    </span>
  );
}
