import type { ComponentProps } from "react";
import { LINK, PrimaryButton, reveal, SteadyLabel } from "../kit";
import { contactLine } from "./add-party/found-parties";
import type { PartyRecord } from "./directory";

type Candidate = Pick<PartyRecord, "_id" | "name" | "archivedAt" | "email" | "phones">;

/** Asks whether a name that is about to become a new party is one that the firm already has. */
export function SamePartyAsk<Party extends Candidate>(props: {
  noun: string;
  candidates: readonly Party[];
  onUseExisting: (party: Party) => void;
  onCreateNew: () => void;
  createNewLabel: string;
  creating: boolean;
  /** Lets the arrow keys of a field reach the answers; the last one is "no". */
  answerProps?: (key: string) => Partial<ComponentProps<"button">>;
}) {
  const { answerProps = () => ({}), creating } = props;
  const no = `No — ${props.createNewLabel}`;
  return (
    <fieldset
      ref={reveal}
      className="grid grid-cols-[minmax(0,1fr)] justify-items-start gap-2 rounded-card border border-warning-line bg-warning-soft px-3 py-2.5 text-ui"
    >
      <legend className="float-left w-full font-semibold">
        Is this the same {props.noun} as one you already have?
      </legend>
      {props.candidates.map((party) => (
        <PrimaryButton
          key={party._id}
          size="sm"
          tone="amber"
          disabled={creating}
          title={`${party.name} · ${contactLine(party)}`}
          onClick={() => props.onUseExisting(party)}
          {...answerProps(party._id)}
          className="max-w-full aria-selected:outline-2 aria-selected:outline-offset-2 aria-selected:outline-focus"
        >
          <span className="truncate py-1">
            Yes — use {party.name}
            {party.archivedAt !== undefined && " (closed)"}
            {isNamesake(party, props.candidates) && ` · ${contactLine(party)}`}
          </span>
        </PrimaryButton>
      ))}
      <button
        type="button"
        disabled={creating}
        onClick={props.onCreateNew}
        {...answerProps("no")}
        className={`text-left wrap-anywhere aria-selected:outline-2 aria-selected:outline-offset-2 aria-selected:outline-focus disabled:opacity-50 ${LINK}`}
      >
        <SteadyLabel show={creating ? "No — creating…" : no} labels={[no, "No — creating…"]} align="start" />
      </button>
    </fieldset>
  );
}

/** Two answers that read alike would leave it to chance who gets onto the matter. */
const isNamesake = ({ _id, name }: Candidate, candidates: readonly Candidate[]) =>
  candidates.some((other) => other._id !== _id && other.name === name);
