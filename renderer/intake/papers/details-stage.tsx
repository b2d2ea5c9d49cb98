/** What is looked for in a new client's papers, shown while they are read. */
import { Check } from "lucide-react";
import { counted } from "../../../shared/text/counted";
import { Collapse, Notice, SecondaryButton } from "../../kit";
import { ReadingLine, SectionHead } from "./intake-parts";
import { checkResult } from "./intake-rules";
import { FlowError, type StageProps } from "./stages";

/**
 * Display text only: nothing here tracks which of these were found. Within one list the labels
 * must differ, because they serve as React keys, and that includes client and more, which are
 * shown together.
 */
const LOOKING_FOR = {
  client: ["Date of birth", "Incident date", "Phone, email", "Court, case number"],
  more: ["Address", "Claim, policy", "Employer", "What happened"],
  matter: ["Incident date", "Court, case number", "Claim, policy", "What happened"],
};

/**
 * Shows one of two states, reading or failed, and has no view for a finished read. The list of
 * what is done stays in both.
 */
export function DetailsStage({ flow }: StageProps) {
  const { read, names, who, hits } = flow;
  // Zero also stands for a count not known yet, and the line then speaks of the files without a
  // number.
  const ready = read?.filesReady ?? 0;
  // A deferred read is treated like a failed one. Missing details count as still reading.
  const hasFailed = read?.details?.status === "error" || read?.details?.status === "deferred";
  // None gives "Read", one gives "1 name read", and three give "3 people and companies read".
  const named = names?.parties.length ?? 0;
  // Each row gets the same check mark whatever its result says, so only finished steps belong
  // here.
  const done = [
    ["Names", named === 0 ? "Read" : `${named} ${named === 1 ? "name" : "people and companies"} read`],
    ["Your client", who?.name ?? "Chosen"],
    ["Conflict check", checkResult(hits, flow.answered, flow.isExisting)],
  ];
  // A client already on file needs only the four matter labels; a new one gets eight.
  const wanted = flow.isExisting ? LOOKING_FOR.matter : [...LOOKING_FOR.client, ...LOOKING_FOR.more];
  // The two Collapse blocks open on opposite conditions, so the retry notice replaces the waiting
  // list. Each bar starts 120 ms after the one before it, the eighth at 840 ms, which makes the
  // wait run down the list.
  return (
    <>
      {hasFailed ? (
        <ReadingLine busy={false}>The read did not finish</ReadingLine>
      ) : (
        <ReadingLine busy note="about half a minute">
          {ready > 0 ? `Reading ${counted(ready, "file")} for the details` : "Reading the files for the details"}
        </ReadingLine>
      )}
      <Collapse open={hasFailed} openMs={220} closeMs={180}>
        <Notice
          tone="warn"
          action={
            <SecondaryButton size="sm" disabled={flow.isBusy} onClick={flow.askDetails}>
              Try again
            </SecondaryButton>
          }
        >
          Tolvo couldn't finish reading just now.
        </Notice>
      </Collapse>
      <FlowError flow={flow} />
      <SectionHead>Done so far</SectionHead>
      <ul className="grid gap-1.5">
        {done.map(([label, result]) => (
          <li key={label} className="flex items-baseline gap-2.5">
            <Check aria-hidden="true" className="icon icon-sm self-center text-action" />
            <span className="flex-none text-soft">{label}</span>
            <strong className="min-w-0 flex-1 truncate text-right font-semibold">{result}</strong>
          </li>
        ))}
      </ul>
      <Collapse open={!hasFailed} openMs={220} closeMs={180}>
        <div className="grid gap-3">
          <SectionHead>Looking for now</SectionHead>
          <ul className="grid grid-cols-[repeat(2,minmax(0,1fr))] gap-x-8 gap-y-2.5">
            {wanted.map((label, place) => (
              <li key={label} className="flex items-center gap-3 text-soft">
                <span className="flex-1">{label}</span>
                <span
                  aria-hidden="true"
                  className="h-2 w-2/5 animate-wait rounded-full bg-sunken"
                  style={{ animationDelay: `${place * 120}ms` }}
                />
              </li>
            ))}
          </ul>
        </div>
      </Collapse>
    </>
  );
}
