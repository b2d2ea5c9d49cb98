/**
 * What Tolvo found reading the whole file: the matter in a few sentences, who takes part in it, and what happened when.
 */
import type { FunctionReturnType } from "convex/server";
import { Check } from "lucide-react";
import { type ReactNode, useState } from "react";
import type { api as backend } from "../../../backend/_generated/api";
import { counted } from "../../../shared/text/counted";
import { Paper, PlainButton, Spinner, Stamp } from "../../kit";
import { AddPartyToMatterModal } from "../../people/add-party/add-party-modal";
import type { PartyRole } from "../../people/party-roles";
import { useSay } from "../../platform/firm";
import type { MatterRecord } from "../../platform/matter/matter-record";
import { ManyRows } from "./many-rows";
import { PEOPLE_MEMO_PROMPT, TIMELINE_MEMO_PROMPT } from "./memo-prompts";
import { proposedSide } from "./proposed-side";
import { nameKey } from "./review-rules";

/**
 * Undefined, added where it is used, means still loading; null means the query has answered and
 * there is no map yet.
 */
export type MatterMap = FunctionReturnType<typeof backend.intake.matterMap.getMatterMap>;
/**
 * Takes away only the missing map: the status may still be pending or an error, and `cast` and
 * `timeline` may be absent.
 */
type ReadyMap = NonNullable<MatterMap>;

/** What the whole file says, in a few sentences. */
export function MapSummary(props: {
  map: MatterMap | undefined;
  /**
   * Undefined as long as it is not known whether there are documents.
   */
  hasProvided: boolean | undefined;
  /** No document has been read, and none is being read. */
  isUnread: boolean;
}) {
  const { map } = props;
  // Compared with false on purpose: an unknown answer must not show the advice to add documents.
  // The checks below build on each other, so their order matters.
  if (props.hasProvided === false) {
    return (
      <Quiet>
        Add documents and Tolvo will read the whole matter here — the cast, timeline, and anything that looks missing.
      </Quiet>
    );
  }
  if (map === undefined) return <Quiet>Loading…</Quiet>;
  // A map counts as empty only once it is ready and covers 0 documents; a pending one with 0 goes
  // on to the spinner. Where there is no map, `isUnread` decides. This has to come before the next
  // check, which would otherwise show the spinner for every missing map, even when nothing is
  // being read.
  if (map ? map.status === "ready" && map.docsCovered === 0 : props.isUnread)
    return <Quiet>Nothing could be read yet. The Files page says why.</Quiet>;
  if (map === null || map.status === "pending") {
    return (
      <Quiet>
        <span className="flex items-start gap-2.5">
          <Spinner className="mt-[3px]" />
          Tolvo is reading the whole matter — this usually takes about a minute. The cast, timeline, and anything that
          looks missing will appear here.
        </span>
      </Quiet>
    );
  }
  if (map.status === "error") return <Quiet>The matter map couldn’t be generated this run.</Quiet>;
  return (
    <Paper className="px-4 py-3.5">
      {map.matterType && (
        <h3 className="flex flex-wrap items-center gap-2.5 font-semibold">
          {map.matterType}
          <Stamp>Matter map</Stamp>
        </h3>
      )}
      {map.summary && <p className="max-w-[78ch] text-read text-soft">{map.summary}</p>}
    </Paper>
  );
}

const Quiet = ({ children }: { children: ReactNode }) => (
  <Paper className="px-4 py-3.5 text-muted">
    <div>{children}</div>
  </Paper>
);

/**
 * One person of the list; the list itself is optional in the map, hence the `NonNullable`.
 */
type Cast = NonNullable<ReadyMap["cast"]>[number];

/**
 * Looked up by the exact role as the map gives it, in lower case. Other roles find nothing, and
 * the dialog opens without a designation.
 */
const DESIGNATION: Readonly<Record<string, string>> = { plaintiff: "Plaintiff", defendant: "Defendant" };

/** Who appears in the file, and what happened when. */
export function CastAndTimeline(props: {
  map: ReadyMap;
  matter: MatterRecord | null | undefined;
  /** Who is on the matter, under each of their names. */
  people: readonly { name: string; role: PartyRole }[] | undefined;
  /**
   * Governs the add button only; the mark “In People” is shown to everybody.
   */
  canAdd: boolean;
  /** Absent for those who may not ask. */
  onAsk?: (prompt: string) => void;
}) {
  const say = useSay();
  const { map, matter, people = [], onAsk } = props;
  // Names are compared by their `nameKey`, and both sides have to go through it or the lookup
  // would miss. Somebody with several names is entered once under each, so a match on one is
  // enough.
  const inPeople = new Set(people.map(({ name }) => nameKey(name)));
  const { cast = [], timeline = [] } = map;
  // The person whose add button was pressed. The dialog is open while this is set and the matter
  // is loaded; closing it clears the value.
  const [added, setAdded] = useState<Cast>();
  return (
    <div className="grid grid-cols-[minmax(0,1fr)] items-start gap-6 @3xl:grid-cols-[minmax(20rem,2fr)_minmax(0,3fr)]">
      <Column
        label="People found"
        count={cast.length > 0 ? `${cast.length}` : undefined}
        action={cast.length > 0 && onAsk && <Memo onClick={() => onAsk(say(PEOPLE_MEMO_PROMPT))}>Memo people</Memo>}
        empty="No people found."
      >
        {cast.map((person) => (
          <li key={`${person.name} ${person.role}`} className="flex min-h-11 items-center gap-2.5 px-4 py-1.5">
            <span className="min-w-0 truncate" title={person.name}>
              {person.name}
            </span>
            {person.role && <Stamp>{person.role}</Stamp>}
            <span className="ml-auto flex-none">
              {inPeople.has(nameKey(person.name)) ? (
                <span data-tip="Already in People" className="flex items-center gap-1.5 text-ui text-muted">
                  <Check aria-hidden="true" className="icon icon-sm text-success" /> In People
                </span>
              ) : (
                props.canAdd && (
                  <PlainButton
                    size="sm"
                    look="soft"
                    data-tip="Add to People"
                    aria-label={`Add ${person.name}`}
                    onClick={() => setAdded(person)}
                  >
                    + Add
                  </PlainButton>
                )
              )}
            </span>
          </li>
        ))}
      </Column>
      <Column
        label="Timeline"
        count={timeline.length > 0 ? counted(timeline.length, "event") : undefined}
        action={timeline.length > 0 && onAsk && <Memo onClick={() => onAsk(TIMELINE_MEMO_PROMPT)}>Memo timeline</Memo>}
        empty="No dated events found."
      >
        {timeline.map(({ date, label }) => (
          <li key={`${date} ${label}`} className="flex min-h-11 items-baseline gap-4 px-4 py-2.5">
            <span className="w-22 flex-none text-ui text-muted">{date}</span>
            <span className="min-w-0 wrap-anywhere">{label}</span>
          </li>
        ))}
      </Column>
      {added && matter && (
        <AddPartyToMatterModal
          matterId={matter._id}
          organizationId={matter.organizationId}
          initialName={added.name}
          defaultRole={proposedSide(added, cast, people)}
          initialDesignation={DESIGNATION[added.role ?? ""]}
          onClose={() => setAdded(undefined)}
        />
      )}
    </div>
  );
}

const Memo = ({ onClick, children }: { onClick: () => void; children: string }) => (
  <PlainButton size="xs" onClick={onClick}>
    {children}
  </PlainButton>
);

/**
 * The frame shared by both lists: a heading with its count, an optional action, and either the
 * rows or a sentence saying there are none.
 */
const Column = (props: {
  label: string;
  count?: string;
  /**
   * May be false or undefined, which React renders as nothing; the callers use this to leave the
   * button out when the list is empty or `onAsk` is absent.
   */
  action: ReactNode;
  empty: string;
  /**
   * Has to be one mapped array of `li` elements. With a single expression as its child, JSX hands
   * over that array itself, so its length tells whether the list is empty and `ManyRows` can cut
   * it. A second child beside it would nest the array and break both.
   */
  children: readonly ReactNode[];
}) => (
  <section aria-label={props.label} className="grid gap-2">
    <div className="flex min-h-6 items-center gap-2 text-ui">
      <h2 className="flex-1 font-semibold">
        {props.label}
        {props.count && <span className="font-normal text-muted"> · {props.count}</span>}
      </h2>
      {props.action}
    </div>
    <Paper>
      {props.children.length > 0 ? (
        <ManyRows isList rows={props.children} />
      ) : (
        <p className="px-4 py-3 text-muted">{props.empty}</p>
      )}
    </Paper>
  </section>
);
