import { useContext, useState } from "react";
import { CheckBox, PrimaryButton, SteadyLabel } from "../../kit";
import { NextStepsAskContext } from "./contexts";

/** What the assistant offers to do next: ticked steps go back to it as the next message. */
export function NextStepsCard({ children }: { children: string }) {
  const ask = useContext(NextStepsAskContext);
  const items = nextSteps(children);
  const [left, setLeft] = useState<ReadonlySet<number>>(new Set());
  const [isSent, setIsSent] = useState(false);
  if (items.length === 0) return null;

  const chosen = items.filter((_, place) => !left.has(place));
  const isLive = ask !== undefined && !isSent;
  const send = (steps: string[]) => {
    if (!isLive || steps.length === 0) return;
    ask(composeSteps(steps));
    setIsSent(true);
  };
  const toggle = (place: number) => {
    const next = new Set(left);
    if (!next.delete(place)) next.add(place);
    setLeft(next);
  };
  const doSelected = `Do selected (${chosen.length})`;
  return (
    // A card that was used must stay as it is while the reader scrolls, or it could be sent twice.
    <div
      data-kept={isSent || left.size > 0 ? "" : undefined}
      className="rounded-card border border-line bg-surface px-3.5 pt-2.5 pb-3 text-body"
    >
      <div className="flex items-center gap-2.5 text-ui font-semibold">
        <span>
          <span className="font-normal text-muted">§ </span>Suggested next steps
        </span>
        <span aria-hidden="true" className="h-px flex-1 bg-line" />
        {isSent && <span className="text-small font-normal text-muted">Sent</span>}
      </div>
      {items.map((item, place) => (
        <div key={item} className="flex items-start gap-2.5 py-[7px]">
          {items.length > 1 && ask ? (
            <CheckBox
              label={`Include: ${item}`}
              checked={!left.has(place)}
              disabled={isSent}
              onChange={() => toggle(place)}
            >
              <span className="min-w-0">{item}</span>
            </CheckBox>
          ) : (
            // No button, whose words a copy of the reply would lose; the button beside it does the same.
            // biome-ignore lint/a11y/useKeyWithClickEvents: as above
            // biome-ignore lint/a11y/noStaticElementInteractions: as above
            <span className={`min-w-0 flex-1 ${isLive ? "cursor-pointer" : ""}`} onClick={() => send(items)}>
              {item}
            </span>
          )}
          {items.length === 1 && ask && (
            <PrimaryButton size="sm" disabled={isSent} onClick={() => send(items)}>
              Do it
            </PrimaryButton>
          )}
        </div>
      ))}
      {items.length > 1 && ask && (
        <div className="flex justify-end">
          <PrimaryButton size="sm" disabled={isSent || chosen.length === 0} onClick={() => send(chosen)}>
            <SteadyLabel show={left.size > 0 ? doSelected : "Do all"} labels={["Do all", doSelected]} />
          </PrimaryButton>
        </div>
      )}
    </div>
  );
}

function nextSteps(fence: string): string[] {
  const lines = fence.split("\n").map((line) => line.replace(/^[-*•]\s*/, "").trim());
  return [...new Set(lines.filter(Boolean))];
}

function composeSteps(steps: string[]): string {
  if (steps.length === 1) return steps[0] ?? "";
  return ["Please do the following:", ...steps.map((step, place) => `${place + 1}. ${step}`)].join("\n");
}
