/** The steps that a new firm takes once, for everybody: profile, letterhead, playbook, team, first matter. */
import type { FunctionReturnType } from "convex/server";
import { Building2, Check, Minus, UserRound } from "lucide-react";
import { Fragment, type ReactNode } from "react";
import type { api as backend } from "../../../backend/_generated/api";
import { withStop } from "../../../shared/text/with-stop";
import { Collapse, LINK, PrimaryButton, SecondaryButton } from "../../kit";
import { useSay } from "../../platform/firm";

/**
 * One step as the backend's checklist returns it; `NonNullable` because that query can also return
 * nothing.
 */
export type FirmSetupItem = NonNullable<FunctionReturnType<typeof backend.firmSetup.checklist>>["items"][number];

/**
 * Names for the line of settled steps, where the full label would take too much room. A step that
 * is not listed here shows its own label.
 */
const SHORT: Partial<Record<string, string>> = {
  profile: "Firm profile",
  letterhead: "Letterhead",
  playbook: "Playbook",
  team: "Team",
  "client-matter": "First matter",
  "company-documents": "Company documents",
};

/**
 * The in-house case has to come first, since `SHORT` would call the same step "Firm profile".
 */
const shortName = (item: FirmSetupItem, inHouse: boolean) =>
  inHouse && item.id === "profile" ? "Company profile" : (SHORT[item.id] ?? item.label);

/**
 * Splits the steps into open ones, each with a row of its own, and settled ones, gathered in one
 * line at the end. It keeps no state: skipping, undoing and opening an explanation are passed to
 * the caller, and the result comes back through `items` and `whyFor`.
 */
export function FirmSection(props: {
  items: readonly FirmSetupItem[];
  firmName?: string;
  inHouse?: boolean;
  /** The step whose explanation is open. */
  whyFor: string | undefined;
  /**
   * Holds a single id, so opening one explanation closes the one before; `undefined` closes it.
   */
  setWhyFor: (id: string | undefined) => void;
  onGo: (href: string) => void;
  /**
   * Called with true from an open step, and with false by the undo beside a skipped one.
   */
  onSkip: (itemId: string, skipped: boolean) => void;
}) {
  const say = useSay();
  const { items, inHouse = false } = props;
  // Skipped counts as settled. Two steps done and one skipped out of five give "3 / 5" and three
  // filled bars.
  const isSettled = (item: FirmSetupItem) => item.done || item.skipped;
  // Filtering keeps the order of the checklist, so the first one left is the step to take next,
  // and the only one highlighted.
  const open = items.filter((item) => !isSettled(item));
  const settled = items.filter(isSettled);
  return (
    <section>
      <SetupPart
        kind="firm"
        title={inHouse ? "For the legal department" : say("For your firm")}
        count={`${settled.length} / ${items.length}`}
        side={
          <span aria-hidden="true" className="mt-2 flex gap-1">
            {items.map((item) => (
              <span key={item.id} className={`h-1 w-6 rounded-full ${isSettled(item) ? "bg-accent" : "bg-line"}`} />
            ))}
          </span>
        }
      >
        {whoseText(props.firmName, inHouse)}
      </SetupPart>
      {open.map((item, place) => (
        <OpenStep
          key={item.id}
          item={item}
          isNext={place === 0}
          inHouse={inHouse}
          isExplained={props.whyFor === item.id}
          onExplain={(on) => props.setWhyFor(on ? item.id : undefined)}
          onGo={() => props.onGo(item.href)}
          onSkip={() => props.onSkip(item.id, true)}
        />
      ))}
      {settled.length > 0 && (
        <p className="flex flex-wrap items-center gap-x-2 gap-y-1 border-t border-line py-2.5 pr-4 pl-[1.625rem] text-ui text-soft">
          {settled.map((item, place) => (
            <Fragment key={item.id}>
              {place > 0 && <span aria-hidden="true">·</span>}
              <span className="inline-flex min-w-0 items-center gap-1.5">
                <Mark done={item.done} />
                <span className="min-w-0 wrap-anywhere">
                  {shortName(item, inHouse)}
                  {item.done && item.summary && <span className="text-muted"> — {item.summary}</span>}
                  {!item.done && (
                    <button
                      type="button"
                      className="ml-1.5 text-muted hover:text-ink"
                      onClick={() => props.onSkip(item.id, false)}
                    >
                      (skipped · undo)
                    </button>
                  )}
                </span>
              </span>
            </Fragment>
          ))}
        </p>
      )}
    </section>
  );
}

/**
 * An empty name is treated like a missing one. In the firm's sentence the name stands last, so
 * `withStop` sees to the full stop; in the department's, other words follow the name and the stop
 * is written out.
 */
function whoseText(firmName: string | undefined, inHouse: boolean): string {
  if (!inHouse)
    return `${withStop(`Changes things for everyone at ${firmName || "your firm"}`)} Only firm admins see this part.`;
  // A name "Example" gives "Example's legal department".
  const department = firmName ? `${firmName}'s legal department` : "the legal department";
  return `Changes things for everyone in ${department}. Only admins see this part.`;
}

/**
 * A step that is neither done nor skipped. Skipping is offered only inside the explanation, so the
 * reason for a step is on screen before it can be skipped for everybody. A step without a `cta`
 * gets a button that says "Open".
 */
function OpenStep(props: {
  item: FirmSetupItem;
  isNext: boolean;
  inHouse: boolean;
  isExplained: boolean;
  /**
   * Gets the state that is wanted, not a mere signal to toggle.
   */
  onExplain: (on: boolean) => void;
  onGo: () => void;
  onSkip: () => void;
}) {
  const { item, isNext, isExplained, inHouse } = props;
  // The name is capitalized because JSX would take a lowercase one for an HTML tag. Only the next
  // step gets the primary button.
  const Go = isNext ? PrimaryButton : SecondaryButton;
  return (
    <div
      className={`grid grid-cols-[2.25rem_minmax(0,1fr)_auto] gap-x-3 border-t border-line px-4 py-2.5 ${isNext ? "bg-accent-soft" : ""}`}
    >
      <span
        aria-hidden="true"
        className={`mt-0.5 size-3.5 justify-self-center rounded-full border-2 bg-surface ${isNext ? "border-accent" : "border-line-strong"}`}
      />
      <div className="min-w-0">
        <h4 className="font-medium">{item.label}</h4>
        <p className="text-ui text-muted">
          {item.detail}{" "}
          <button
            type="button"
            className={LINK}
            aria-expanded={isExplained}
            aria-label={`${isExplained ? "Less" : "Why?"} ${item.label}`}
            onClick={() => props.onExplain(!isExplained)}
          >
            {isExplained ? "Less" : "Why?"}
          </button>
        </p>
        <Collapse open={isExplained}>
          <div className="grid max-w-[30rem] gap-1.5 pt-2 pb-1 text-ui text-soft">
            <p>{item.help}</p>
            {item.example && <p className="italic">{item.example}</p>}
            <p className="text-muted">
              Not for your {inHouse ? "department" : "firm"}?{" "}
              <button type="button" className={LINK} onClick={props.onSkip}>
                Skip it for the whole {inHouse ? "department" : "firm"}
              </button>
            </p>
          </div>
        </Collapse>
      </div>
      <Go size="sm" onClick={props.onGo}>
        {item.cta ?? "Open"}
      </Go>
    </div>
  );
}

/**
 * The check mark carries the label "Done" for screen readers. The minus is hidden from them
 * because the words "skipped · undo" follow it.
 */
const Mark = ({ done }: { done: boolean }) => (
  <span
    className={`grid size-4 flex-none place-items-center rounded-full ${done ? "bg-success text-on-action" : "border border-line-strong bg-surface text-muted"}`}
  >
    {done ? (
      <Check aria-label="Done" strokeWidth={3} className="size-2.5" />
    ) : (
      <Minus aria-hidden="true" strokeWidth={3} className="size-2.5" />
    )}
  </span>
);

/** What a part of the card is about, with its tile. */
export function SetupPart(props: {
  kind: "firm" | "you";
  title: string;
  count: string;
  /**
   * Stands beside the text and wraps below it where the width does not suffice.
   */
  side: ReactNode;
  /**
   * Rendered inside a paragraph, so only text and inline elements fit here.
   */
  children: ReactNode;
}) {
  return (
    <div className="flex gap-x-3 px-4 py-3">
      <SectionIcon kind={props.kind} />
      <div className="flex min-w-0 flex-1 flex-wrap items-start justify-end gap-x-3 gap-y-2">
        <div className="min-w-0 flex-[1_1_15rem]">
          <h3 className="font-semibold">
            {props.title} <span className="ml-0.5 text-small font-normal text-muted">{props.count}</span>
          </h3>
          <p className="max-w-[38rem] text-ui text-muted">{props.children}</p>
        </div>
        {props.side}
      </div>
    </div>
  );
}

/**
 * Takes any string: whatever is not "firm" gets the person's icon and colors.
 */
export const SectionIcon = ({ kind }: { kind: string }) => (
  <span
    className={`grid size-9 flex-none place-items-center rounded-control ${kind === "firm" ? "bg-action-soft text-action" : "bg-accent-soft text-accent-ink"}`}
  >
    {kind === "firm" ? (
      <Building2 aria-hidden="true" className="icon" />
    ) : (
      <UserRound aria-hidden="true" className="icon" />
    )}
  </span>
);
