/** Brings a firm's cases in from the folders of its office drive. */
import { Check, X } from "lucide-react";
import { type ReactNode, useState } from "react";
import type { Id } from "../../../backend/_generated/dataModel";
import { counted } from "../../../shared/text/counted";
import {
  Choices,
  formatSize,
  Notice,
  Page,
  PlainButton,
  PrimaryButton,
  SecondaryButton,
  Spinner,
  StatusLine,
} from "../../kit";
import { useSay } from "../../platform/firm";
import { LeaveGuard } from "../../platform/leave-guard";
import { usePlatform } from "../../platform/platform";
import { useUser } from "../../platform/session/user";
import { useCrumbs } from "../../platform/top-bar-slots";
import { CaseTable } from "./case-table";
import { CaseTeam } from "./case-team";
import type { ImportRun } from "./import-run";
import { RunList } from "./import-run-list";
import { stateOf } from "./proposed-cases";
import { type ImportWizard, useImportWizard } from "./use-import-wizard";

export function ImportScreen() {
  const say = useSay();
  const { activeOrg } = useUser();
  useCrumbs([{ label: "Tools", to: "/tools" }, { label: "Import cases" }]);
  // Stands after the hooks, which React needs called in the same order on each render.
  if (!activeOrg) return <p className="px-(--page-edge) text-muted">{say("No active firm.")}</p>;
  // The key gives each firm a wizard of its own: switching firms mounts a new one, so rows and
  // choices made for one firm can't be imported into the other.
  return <ImportCasesWizard key={activeOrg._id} organizationId={activeOrg._id} />;
}

/**
 * Shows one of three stages by the wizard's step. A step of "run" without a run falls through to
 * the picking stage. The guard stands beside the stages, so it stays mounted whichever of them is
 * shown.
 */
function ImportCasesWizard({ organizationId }: { organizationId: Id<"organizations"> }) {
  const say = useSay();
  const wizard = useImportWizard(organizationId);
  const { step, run } = wizard;
  return (
    <Page eyebrow="Import cases" title={say("Bring your caseload into Tolvo")}>
      {step === "run" && run ? (
        <RunStage run={run} wizard={wizard} />
      ) : step === "map" ? (
        <MapStage wizard={wizard} />
      ) : (
        <PickStage wizard={wizard} />
      )}
      <LeaveGuard on={wizard.warnsOfLeaving}>
        The cases you selected are not imported yet, and what you changed in them would be lost.
      </LeaveGuard>
    </Page>
  );
}

const Intro = ({ children }: { children: ReactNode }) => (
  <p className="max-w-thread text-read text-pretty text-soft">{children}</p>
);

/**
 * The first stage: choosing the root folder. The wizard's note gives way to the reading notice
 * during a scan, so a message from an earlier try doesn't stand beside it.
 */
function PickStage({ wizard }: { wizard: ImportWizard }) {
  const say = useSay();
  const { isScanning, isReady, root, note } = wizard;
  // One window has one import at a time, and the run's start returns at once while another is
  // busy. The button is therefore off during an import, and the notice below says what the user is
  // waiting for.
  const isElsewhere = wizard.isRunning;
  return (
    <>
      <Intro>
        {say(
          "Point Tolvo at the folder on your office drive that holds your cases — client folders containing case folders, or one folder per case; Tolvo recognizes either. It proposes a matter and client for each (you review everything before anything is created) and copies each folder’s files into its matter. Nothing on your drive is watched or changed. Run the import again whenever you like: a folder Tolvo has imported before is recognized and only what’s new is added — and it asks before adding files to any matter that merely shares a name.",
        )}
      </Intro>
      <div>
        <PrimaryButton disabled={isScanning || !isReady || isElsewhere} onClick={() => void wizard.pickRoot()}>
          Choose the case folders
        </PrimaryButton>
      </div>
      {isElsewhere && (
        <Notice>{say("An import into your other firm is still running. You can start here when it is done.")}</Notice>
      )}
      {isScanning ? (
        <Notice glyph={<Spinner />} title={`Reading ${root ?? "the folder"}…`} className="max-w-thread">
          <span className="block">
            Counting folders and files — a large office drive can take a minute. Nothing is uploaded yet.
          </span>
        </Notice>
      ) : (
        note && <p className="max-w-thread text-small text-soft">{note}</p>
      )}
    </>
  );
}

/**
 * The second stage: checking the proposed rows before anything is created. It keeps no state of
 * its own; layout, selection, team and table all work through the wizard, and the figures follow
 * from its rows on each render.
 */
function MapStage({ wizard }: { wizard: ImportWizard }) {
  const say = useSay();
  const { rows, groups, note } = wizard;
  // Both sums and the import button count the checked rows alone: of three folders with 10, 20 and
  // 30 files, unchecking the last leaves 2 cases and 30 files. With none checked the sums are 0
  // and the button is disabled.
  const included = rows.filter(({ include }) => include);
  const files = included.reduce((sum, { fileCount }) => sum + fileCount, 0);
  const bytes = included.reduce((sum, { totalBytes }) => sum + totalBytes, 0);
  return (
    <>
      <p className="max-w-4xl text-soft">
        <span className="font-mono text-small font-medium wrap-anywhere text-ink">{wizard.root}</span> —{" "}
        <strong className="font-semibold text-ink">{counted(included.length, "case")}</strong>,{" "}
        {counted(groups.size, say("new client"))}, {files.toLocaleString()} files ({formatSize(bytes)}). Check the cases
        to bring in — start with the ones you're working now; you can run the import again anytime for the rest.
      </p>
      {note && <p className="max-w-4xl text-small text-soft">{note}</p>}
      <div className="flex flex-wrap items-center gap-x-3 gap-y-2">
        <span className="text-ui font-semibold">Folder layout</span>
        <Choices
          label="Folder layout"
          value={wizard.layout}
          onChange={(layout) => void wizard.switchLayout(layout)}
          options={[
            { value: "nested", label: say("Client folders hold case folders") },
            { value: "flat", label: "Each folder is one case" },
          ]}
        />
        <span className="ml-auto flex gap-2">
          <SecondaryButton size="sm" onClick={() => wizard.includeAll(true)}>
            <Check aria-hidden="true" className="icon icon-sm text-success [:hover>&]:text-current" /> Select all
          </SecondaryButton>
          <SecondaryButton size="sm" onClick={() => wizard.includeAll(false)}>
            <X aria-hidden="true" className="icon icon-sm text-danger [:hover>&]:text-current" /> Unselect all
          </SecondaryButton>
        </span>
      </div>
      <CaseTeam wizard={wizard} />
      <CaseTable wizard={wizard} />
      <div className="sticky bottom-0 z-(--z-sticky) -mb-16 flex items-center gap-2 border-t border-line bg-canvas py-3.5">
        <PrimaryButton disabled={included.length === 0} onClick={wizard.start}>
          Import {counted(included.length, "case")}
        </PrimaryButton>
        <PlainButton onClick={wizard.back}>Back</PlainButton>
      </div>
    </>
  );
}

/**
 * The last stage: a progress line while the loop runs, then the summary with the way to what is
 * left. Resolving a held-back matter afterwards doesn't set `isDone` back, so the summary stays up
 * while that one row is working.
 */
function RunStage({ run, wizard }: { run: ImportRun; wizard: ImportWizard }) {
  const { navigate } = usePlatform();
  // The bar adds the current row's share of files to the rows before it: index 2 of 4 rows with 50
  // of 200 files gives (2 + 0.25) / 4, about 56%, under the words "case 3 of 4". Without files, or
  // with a total of 0, the share is 0, and an empty run divides by 1 instead of 0.
  const { rows, index, files, isDone } = run;
  const [shown, setShown] = useState<string>();
  // Goes by stateOf instead of the stored run state, so a matter whose team is unsettled is among
  // them too. "taken" is left out, as it asks nothing of the user.
  const waiting = rows.filter((row) => ["conflicts", "error"].includes(stateOf(row)));
  const showNext = () => {
    // Steps through the waiting rows in a circle. With A, B and C waiting, B leads to C, and C
    // leads past the end and so back to A. When nothing was shown yet, or the shown row has been
    // settled since, findIndex gives -1 and the search starts at the first.
    const next = waiting[waiting.findIndex(({ absPath }) => absPath === shown) + 1] ?? waiting[0];
    // Also when it is the same one as before, from which the user has scrolled away.
    setShown(undefined);
    // Waits for the next frame because React batches updates made in one handler: set together,
    // the two would end in a single render, and the list would see no change when the target is
    // the same row.
    requestAnimationFrame(() => setShown(next?.absPath));
  };
  return (
    <>
      {isDone ? (
        <>
          <DoneText rows={rows} />
          {waiting.length > 0 && (
            <div>
              <SecondaryButton size="sm" onClick={showNext}>
                Go to the next one that needs you
              </SecondaryButton>
            </div>
          )}
        </>
      ) : (
        <StatusLine
          label="Import of the cases"
          value={(index + (files && files.total > 0 ? files.done / files.total : 0)) / Math.max(1, rows.length)}
        >
          <strong>
            Importing case {Math.min(index + 1, rows.length)} of {rows.length}
            {files && ` — ${files.done.toLocaleString()}/${files.total.toLocaleString()} files`}…
          </strong>{" "}
          You can leave this page; re-running the import later resumes where it left off.
        </StatusLine>
      )}
      <RunList rows={rows} isDone={isDone} shown={shown} wizard={wizard} />
      {isDone && (
        <div>
          <PrimaryButton onClick={() => navigate("/matters")}>Go to Matters</PrimaryButton>
        </div>
      )}
    </>
  );
}

/**
 * Sums up the run from its current rows, so the figures change when a conflict is resolved or a
 * team is completed later on.
 */
function DoneText({ rows }: Pick<ImportRun, "rows">) {
  const count = (state: string) => rows.filter((row) => stateOf(row) === state).length;
  // Left out of the sentence when zero, while the imported count is given even then. Three rows
  // done, one in error and one held back read "Done — 3 imported, 1 with problems, 1 awaiting
  // conflict review."
  const [failed, held, taken] = [count("error"), count("conflicts"), count("taken")];
  return (
    <p role="status" className="max-w-4xl text-pretty text-soft">
      <strong className="font-semibold text-ink">
        Done — {count("done").toLocaleString()} imported
        {taken > 0 && `, ${taken.toLocaleString()} brought in by a colleague meanwhile`}
        {failed > 0 && `, ${failed.toLocaleString()} with problems`}
        {held > 0 && `, ${held.toLocaleString()} awaiting conflict review`}.
      </strong>{" "}
      Each matter remembers the folder it came from — run the import again later to add anything new; nothing is copied
      twice.
      {rows.some(({ outcome }) => outcome && outcome.problems.length > 0) &&
        " Click a matter to see exactly which files were skipped or failed, and why."}
      {held > 0 &&
        " Matters with potential conflicts of interest were NOT created — review the matches below and record a resolution to finish importing them."}
    </p>
  );
}
