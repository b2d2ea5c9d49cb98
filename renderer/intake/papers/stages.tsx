/** The pages of the intake up to the review: what they say, ask and offer. */
import type { ReactNode } from "react";
import { UploadDropzone } from "../../files/uploads/dropzone";
import { INPUT, ModalError, Notice, RADIO, SecondaryButton, Stamp } from "../../kit";
import { ConflictAnswer, ReadingLine } from "./intake-parts";
import { namesReadCoverage, type ReviewHit } from "./intake-rules";
import { readRole } from "./read-roles";
import { type Intake, SOMEONE_ELSE } from "./use-intake";

/**
 * Draws the pages before the review, from reading the files to answering conflicts, and the
 * further conflict question that can follow when the matter is submitted. The pages take the whole
 * flow and keep no state; picks and notes go back through its setters. Picking a client or typing
 * a note only records it, while a button on the match page decides at once. Two kinds of failure
 * are shown apart: ReadFailure looks at the status of the reading itself, FlowError at the last
 * call that went wrong.
 */
export type StageProps = { flow: Intake };

/**
 * The dropzone stays on this page while the files are read, so more can be added; it needs a
 * matter to upload to and is therefore left out until there is a start.
 */
export function ReadingStage({ flow }: StageProps) {
  const { read, isUploading, start } = flow;
  // Files ready plus files still being worked on. Both count as zero until the query has answered.
  const known = (read?.filesReady ?? 0) + (read?.filesInFlight ?? 0);
  // The count shows only when uploading is over and at least one file is in flight. With 2 ready
  // and 3 in flight it reads 2 of 5; with none in flight, known equals the ready files and no
  // count is passed. Spreading false into the props below adds nothing.
  const isCounted = !isUploading && known > (read?.filesReady ?? 0);
  return (
    <>
      <ReadingLine busy={read?.names?.status !== "error"} {...(isCounted && { done: read?.filesReady, total: known })}>
        {isUploading ? "Uploading the files" : "Reading the files for names"}
      </ReadingLine>
      <ReadFailure flow={flow} />
      <FlowError flow={flow} />
      {start && <UploadDropzone matterId={start.matterId} intake initial={start.initial} />}
    </>
  );
}

/**
 * Offers the names found and a free field for another. Focusing that field also picks "Someone
 * else", which matters because the flow uses the typed name only while that choice is picked. The
 * fieldset is disabled in the "checking" step, when a client is already set and the names are
 * being compared, so that the pick can't drift from the client under check.
 */
export function WhoStage({ flow }: StageProps) {
  const { names, read, whoPick, setWhoPick } = flow;
  // The quote that supports the client comes first, then the one for a mere candidate. With
  // neither, the whole paragraph is left out.
  const basis = names?.client?.basis ?? names?.candidate?.basis;
  return (
    <>
      <ReadFailure flow={flow} />
      <FlowError flow={flow} />
      {basis && (
        <p className="wrap-anywhere text-soft">
          Why Tolvo thinks so: <q className="font-serif text-read text-ink">{basis.quote}</q>{" "}
          <span className="text-small">
            {read?.documents?.[basis.documentId] ?? "a file"} · p. {basis.page}
          </span>
        </p>
      )}
      <fieldset
        aria-label="Your client in this matter"
        disabled={flow.step === "checking"}
        className="min-w-0 divide-y divide-line overflow-clip rounded-card border border-line"
      >
        {flow.options.map(({ name, role, quote }) => (
          <ClientChoice
            key={`${name} ${role}`}
            isChosen={whoPick === name}
            onChoose={() => setWhoPick(name)}
            mark={<Stamp tone="plain">{readRole(role).label}</Stamp>}
          >
            <span className="block font-semibold wrap-anywhere">{name}</span>
            {quote && <span className="block truncate text-small text-soft">“{quote}”</span>}
          </ClientChoice>
        ))}
        <ClientChoice isChosen={whoPick === SOMEONE_ELSE} onChoose={() => setWhoPick(SOMEONE_ELSE)}>
          <span className="flex items-center gap-3">
            <span className="flex-none font-semibold">Someone else</span>
            <input
              type="text"
              aria-label="The client's name"
              placeholder="Type the client's name"
              value={flow.whoOther}
              onFocus={() => setWhoPick(SOMEONE_ELSE)}
              onChange={(event) => flow.setWhoOther(event.target.value)}
              className={`h-8 ${INPUT}`}
            />
          </span>
        </ClientChoice>
      </fieldset>
    </>
  );
}

/**
 * The label wraps the radio button, so a click anywhere on the row picks it, and the shared name
 * makes the rows one group for the arrow keys. Only the chosen row carries data-first-focus: an
 * undefined value leaves the attribute out, while an empty string keeps it.
 */
const ClientChoice = (props: { isChosen: boolean; onChoose: () => void; mark?: ReactNode; children: ReactNode }) => (
  <label className="flex cursor-pointer items-center gap-3 px-3.5 py-2.5 has-checked:bg-action-soft has-[input[type=radio]:focus-visible]:outline-2 has-[input[type=radio]:focus-visible]:-outline-offset-2 has-[input[type=radio]:focus-visible]:outline-focus has-disabled:cursor-not-allowed has-disabled:opacity-60">
    <input
      type="radio"
      name="intake-client"
      data-first-focus={props.isChosen ? "" : undefined}
      checked={props.isChosen}
      onChange={props.onChoose}
      className={RADIO}
    />
    <span className="min-w-0 flex-1">{props.children}</span>
    {props.mark}
  </label>
);

/**
 * Asks whether the client is one the firm already has. A button with a match passes it to
 * decideMatch, which keeps its party id; the last button passes nothing, which means a new client.
 * Where the files gave no quote, the chosen name stands in its place.
 */
export const MatchStage = ({ flow }: StageProps) => (
  <>
    {flow.names?.client && (
      <p className="wrap-anywhere text-soft">
        In these files:{" "}
        <q className="font-serif text-read text-ink">{flow.names.client.basis?.quote ?? flow.who?.name}</q>
      </p>
    )}
    <div className="grid gap-2">
      {flow.matches.map((match) => (
        <MatchButton key={match.matchedPartyId} onClick={() => flow.decideMatch(match)}>
          Yes, open a new matter for {match.matchedPartyName}
        </MatchButton>
      ))}
      <MatchButton onClick={() => flow.decideMatch()}>No, a different person: add a new client</MatchButton>
    </div>
  </>
);

/**
 * The exclamation marks make these classes win over the height, alignment and wrapping of
 * SecondaryButton, so a long party name makes the button taller instead of being cut off.
 */
const MatchButton = (props: { onClick: () => void; children: ReactNode }) => (
  <SecondaryButton
    onClick={props.onClick}
    className="h-auto! min-h-12 w-full justify-start! px-4! py-2 text-left whitespace-normal! wrap-anywhere"
  >
    <span>{props.children}</span>
  </SecondaryButton>
);

/** What of the files nobody has read for names, if anything. */
export const coverageOf = ({ read }: Intake): string | undefined =>
  namesReadCoverage(read?.names?.readCount, read?.filesReady, read?.filesNotRead);

/**
 * Lists the names that were checked and how many matches each has. With hits the page asks for an
 * answer; without any it says what continuing does, so the two never appear together.
 */
export function ConflictsStage({ flow }: StageProps) {
  const { checked, hits, names } = flow;
  const coverage = coverageOf(flow);
  // The client is recognized by being first in the list, not by name, because another party can
  // bear the same name. This relies on checkedNames keeping the client in front. The others are
  // looked up by their exact name, and one that isn't found gets the label for an empty role.
  const roleOf = (name: string, place: number) =>
    place === 0
      ? `Client · ${flow.isExisting ? "existing" : "new"}`
      : readRole(names?.parties.find((party) => party.name === name)?.role ?? "").label;
  return (
    <>
      <ul className="divide-y divide-line overflow-clip rounded-card border border-line">
        {checked.map((name, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a name can occur twice
          <li key={`${place} ${name}`} className="flex min-h-10 items-center gap-3 px-3.5 py-2">
            <span className="min-w-0 truncate font-semibold" title={name}>
              {name}
            </span>
            <span className="flex-1 text-small whitespace-nowrap text-soft">{roleOf(name, place)}</span>
            <MatchCount hits={hits} name={name} />
          </li>
        ))}
      </ul>
      {hits.length > 0 && (
        <ConflictAnswer
          rows={hits}
          note={flow.conflictNote}
          onNote={flow.setConflictNote}
          more="The rest of the files stay unread until this is answered."
        />
      )}
      <FlowError flow={flow} />
      {coverage && <p className="text-small text-muted">{coverage}</p>}
      {hits.length === 0 && (
        <p className="text-small text-muted">
          Continue, and Tolvo reads the rest of the files and fills in the client and the matter.
        </p>
      )}
    </>
  );
}

/**
 * Counts the hits whose query name is exactly this one, so two rows with the same name show the
 * same number.
 */
function MatchCount({ hits, name }: { hits: readonly ReviewHit[]; name: string }) {
  const count = hits.filter(({ matchedQueryName }) => matchedQueryName === name).length;
  if (count === 0) return <Stamp tone="green">No match</Stamp>;
  return <Stamp tone="gold">{count === 1 ? "1 match" : `${count} matches`}</Stamp>;
}

/**
 * Shows the conflicts that came back when the matter was submitted. They have a note of their own,
 * because the first answer has already been recorded and is sent along separately.
 */
export const RecheckStage = ({ flow }: StageProps) => (
  <>
    <ConflictAnswer rows={flow.recheck ?? []} note={flow.recheckNote} onNote={flow.setRecheckNote} />
    <FlowError flow={flow} />
  </>
);

/** The last failure of a call. */
export const FlowError = ({ flow }: StageProps) => (flow.error ? <ModalError>{flow.error}</ModalError> : null);

/**
 * The notice follows the stored status of the reading, so it goes away when that status is no
 * longer "error", not when the button is pressed.
 */
const ReadFailure = ({ flow }: StageProps) =>
  flow.read?.names?.status === "error" ? (
    <Notice
      tone="warn"
      action={
        <SecondaryButton size="sm" onClick={flow.retryNames}>
          Try again
        </SecondaryButton>
      }
    >
      Tolvo couldn’t read the files just now.
    </Notice>
  ) : null;
