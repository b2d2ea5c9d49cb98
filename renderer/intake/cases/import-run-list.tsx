/**
 * How far each folder of an import is, and what the user still has to settle: a conflict, or somebody who could not
 * join the team.
 */
import { Check, ChevronDown, X } from "lucide-react";
import { useState } from "react";
import { INPUT, LongList, Paper, PrimaryButton, SecondaryButton, Spinner, StatusDot } from "../../kit";
import { MattersOfHit } from "../../people/conflicts/matters-of-hit";
import { foldHits, placesOf, RESOLUTION_MAX, sidesClash } from "../../people/conflicts/name-conflict-rules";
import { useSay } from "../../platform/firm";
import { chosenCandidate } from "./folder-to-matter";
import { type ImportRow, stateOf } from "./proposed-cases";
import { type TeamStep, teamStepText } from "./team-steps";
import type { ImportWizard } from "./use-import-wizard";

/**
 * Colours the run note. "taken" stays muted like "waiting", since the user has nothing to settle
 * there.
 */
const TONE = {
  waiting: "text-muted",
  working: "text-muted",
  done: "text-success",
  error: "text-danger",
  taken: "text-muted",
  conflicts: "text-accent-ink",
} as const;

/**
 * Drawn by stateOf(row), whereas TONE is looked up by the raw run state, so the two can differ on
 * one row.
 */
const GLYPH = {
  waiting: <span aria-hidden="true" className="size-2 rounded-full border border-faint" />,
  working: <Spinner />,
  done: <Check aria-hidden="true" className="icon text-success" />,
  error: <X aria-hidden="true" className="icon text-danger" />,
  taken: <Check aria-hidden="true" className="icon text-muted" />,
  conflicts: <StatusDot tone="waits" />,
} as const;

type RunListProps = {
  rows: readonly ImportRow[];
  /**
   * Speaks of the whole run, not of one row. Until it is true the rows show no problems, no team
   * panel and no conflict panel, so no held-back matter is resolved from here while the loop is
   * still going through the folders.
   */
  isDone: boolean;
  /** The folder whose row the user was led to. */
  shown: string | undefined;
  /**
   * Narrowed to what the rows call, so the list depends on nothing else of the wizard.
   */
  wizard: Pick<ImportWizard, "write" | "resolve" | "retryTeam" | "nameOf">;
};

/** How each case folder fares, and why something of it was left out. */
export const RunList = ({ rows, shown, ...more }: RunListProps) => (
  <Paper>
    <LongList count={rows.length} rowHeight={() => 53} keyOf={(place) => rows[place]?.absPath ?? ""} target={shown}>
      {(place) => {
        // Rows are keyed by their absolute path, the same string that RunStage passes as `shown`;
        // the list could not find its target if the two differed. A place without a row draws
        // nothing.
        const row = rows[place];
        return row && <RunRow row={row} {...more} />;
      }}
    </LongList>
  </Paper>
);

function RunRow({ row, isDone, wizard }: { row: ImportRow } & Omit<RunListProps, "rows" | "shown">) {
  // Lives in the row itself, so it is lost when the long list drops the row on scrolling. The
  // conflict note would be lost the same way, which is why it is kept in the run.
  const [isOpen, setIsOpen] = useState(false);
  const { outcome, conflictHits, teamSteps = [] } = row;
  // Takes in more than the stored run state: a row whose colleagues could not be added counts as
  // "error", as the tests expect, even though its note may speak of files that went well.
  const runState = stateOf(row);
  // While the import runs this is empty whatever the outcome holds, so the row is a plain line
  // without a chevron.
  const problems = (isDone && outcome?.problems) || [];
  // A folder that goes into an existing matter shows that matter's name; one without a chosen
  // candidate shows the name proposed for the new matter.
  const name = chosenCandidate(row.decision, row.targetChoice)?.name ?? row.matterName;
  // Built once because it is placed either in a button or in a plain div. The button is used just
  // when there are problems to unfold, so that keyboard users don't land on rows that do nothing.
  const line = (
    <>
      <span className="grid w-5 flex-none place-items-center">{GLYPH[runState]}</span>
      <span className="min-w-0 flex-1">
        <span className={`block truncate font-medium ${runState === "waiting" ? "text-muted" : ""}`} title={name}>
          {name}
        </span>
        <span className="block truncate text-small text-muted" title={row.absPath}>
          {row.folderName}
        </span>
      </span>
      <span className={`max-w-3/5 text-right text-ui ${TONE[row.runState ?? "waiting"]}`}>{row.runNote}</span>
      <span className="w-5 flex-none">
        {problems.length > 0 && (
          <ChevronDown aria-hidden="true" className={`icon text-muted ${isOpen ? "rotate-180" : ""}`} />
        )}
      </span>
    </>
  );
  const look = "flex min-h-13 w-full items-center gap-3 border-t border-line px-4 py-1.5 text-left";
  return (
    <>
      {problems.length > 0 ? (
        <button
          type="button"
          aria-expanded={isOpen}
          onClick={() => setIsOpen(!isOpen)}
          className={`${look} hover:bg-hover`}
        >
          {line}
        </button>
      ) : (
        <div className={look}>{line}</div>
      )}
      {isOpen && problems.length > 0 && (
        <div className="border-t border-line bg-canvas py-3 pr-4 pl-12 text-ui">
          <ul className="grid max-h-96 gap-1.5 overflow-y-auto">
            {problems.map(({ relativePath, kind, reason }) => (
              <li key={`${kind} ${relativePath}`} className="flex gap-3">
                <span className={`w-14 flex-none ${kind === "failed" ? "text-danger" : "text-muted"}`}>{kind}</span>
                <span className="min-w-0 wrap-anywhere">
                  <span className="font-mono text-small font-medium">{relativePath}</span>
                  <span className="text-soft"> — {reason}</span>
                </span>
              </li>
            ))}
          </ul>
          {problems.some(({ kind }) => kind === "failed") && (
            <p className="mt-2 text-small text-muted">
              Failed files retry when you re-run the import — nothing uploads twice.
            </p>
          )}
        </div>
      )}
      {isDone && teamSteps.length > 0 && (
        <TeamPanel steps={teamSteps} nameOf={wizard.nameOf} onRetry={() => wizard.retryTeam(row.absPath)} />
      )}
      {isDone && runState === "conflicts" && conflictHits && (
        <ConflictPanel
          hits={conflictHits}
          note={row.conflictNote ?? ""}
          onWrite={(note) => wizard.write(row.absPath, note)}
          onResolve={() => wizard.resolve(row.absPath)}
        />
      )}
    </>
  );
}

/**
 * Lists the team steps left over from the import. "Try again" is offered as long as at least one
 * of them was not refused: with one refused and one broken off it shows, and once the refused one
 * alone is left, the text stays without the button.
 */
function TeamPanel(props: {
  steps: readonly TeamStep[];
  nameOf: ImportWizard["nameOf"];
  onRetry: () => Promise<void>;
}) {
  const [isTrying, setIsTrying] = useState(false);
  // Takes no result from the call: retryTeam writes the remaining steps into the row, the list
  // follows from there, and with none left RunRow drops the panel.
  const retry = async () => {
    // Disables the button until the call is back, so that a second click doesn't send the same
    // steps twice.
    setIsTrying(true);
    await props.onRetry();
    setIsTrying(false);
  };
  return (
    <div className="flex flex-wrap items-center gap-x-4 gap-y-2 border-t border-line bg-canvas py-3 pr-4 pl-12 text-ui">
      <ul className="grid min-w-0 flex-[1_1_20rem] gap-1 wrap-anywhere text-soft">
        {props.steps.map((step) => (
          <li key={step.userId}>{teamStepText(step, props.nameOf(step.userId))}</li>
        ))}
      </ul>
      {props.steps.some(({ isRefused }) => !isRefused) && (
        <SecondaryButton size="sm" disabled={isTrying} onClick={() => void retry()}>
          {isTrying ? "Trying…" : "Try again"}
        </SecondaryButton>
      )}
    </div>
  );
}

const ROLE_LABELS: Readonly<Record<string, string>> = { third_party: "third party" };
/**
 * A role without a label of its own is shown with spaces for underscores, so "former_client" would
 * read "former client".
 */
const roleLabel = (role: string) => ROLE_LABELS[role] ?? role.replaceAll("_", " ");

/**
 * Shows what held the matter back and takes the user's answer. The hits are folded first, so one
 * entry can stand for several matters. The score is a fraction shown as a rounded percentage:
 * 0.874 reads 87%.
 */
function ConflictPanel(props: {
  hits: NonNullable<ImportRow["conflictHits"]>;
  note: string;
  onWrite: (note: string) => void;
  onResolve: () => Promise<void>;
}) {
  const say = useSay();
  // The text is owned by the run: each keystroke goes out through `onWrite` and comes back as this
  // prop. A note of nothing but spaces keeps the button disabled, and the run's own resolve turns
  // it down as well, since it trims before it tests.
  const { note } = props;
  return (
    <div className="grid gap-3 border-t border-line bg-accent-soft py-3.5 pr-4 pl-12">
      <p className="max-w-thread text-ui text-soft">
        This matter was <strong className="font-semibold text-ink">not created</strong>
        {say(
          " — the firm-wide conflicts check found parties on other matters matching this client. Review the matches and record how the conflict is resolved to finish the import.",
        )}
      </p>
      <ul className="grid gap-2">
        {foldHits(props.hits).map(({ hit, matters, matterIds }, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the rows never change places
          <li key={place} className="wrap-anywhere">
            <strong className="font-semibold">{hit.matchedPartyName}</strong> — {roleLabel(hit.matchedRole)}{" "}
            {placesOf(matters, hit)}
            <MattersOfHit matterIds={matterIds} />
            {sidesClash(hit) && <span className="block text-ui text-danger">{sidesClash(hit)}</span>}
            <span className="block text-small text-muted">
              matches “{hit.matchedQueryName}” ({Math.round(hit.score * 100)}% {hit.matchType})
            </span>
          </li>
        ))}
      </ul>
      <textarea
        rows={2}
        aria-label="How is this resolved?"
        maxLength={RESOLUTION_MAX}
        placeholder="How is this resolved? e.g. Prior matter closed 2023, no substantial relationship, cleared by D. Okafor"
        value={note}
        onChange={(event) => props.onWrite(event.target.value)}
        className={`max-w-thread resize-y py-2 ${INPUT}`}
      />
      <div className="flex flex-wrap items-center gap-3">
        <PrimaryButton size="sm" disabled={!note.trim()} onClick={() => void props.onResolve()}>
          Record & import matter
        </PrimaryButton>
        <span className="text-small text-muted">Recorded to the matter’s conflict-check audit trail.</span>
      </div>
    </div>
  );
}
