/**
 * The table of an import: one line for each case folder, with its matter and client. Only what is ticked can be
 * changed.
 */
import { CAPS, CheckBox, INPUT, LongList, Paper, Select, Stamp } from "../../kit";
import { useSay } from "../../platform/firm";
import { ClientCombo } from "./client-combo";
import { choiceOptions, choiceValue, chosenCandidate, decisionText, type ImportCandidate } from "./folder-to-matter";
import type { ImportRow } from "./proposed-cases";
import type { ImportWizard } from "./use-import-wizard";

const GRID =
  "grid grid-cols-[24px_minmax(0,1fr)_64px] gap-x-3 @3xl:grid-cols-[24px_minmax(0,5fr)_minmax(0,6fr)_minmax(0,5fr)_64px]";
/** Under the folder's name where the paper is narrow. */
const MATTER = "min-w-0 col-start-2 @3xl:col-start-3 @3xl:row-start-1";
const CLIENT = "min-w-0 col-start-2 @3xl:col-start-4 @3xl:row-start-1";

export function CaseTable({ wizard }: { wizard: ImportWizard }) {
  const say = useSay();
  const { rows } = wizard;
  return (
    <Paper className="@container">
      <div className={`min-h-9 items-center px-4 ${CAPS} ${GRID}`}>
        <span />
        <span>Folder</span>
        <span className="hidden @3xl:block @3xl:pl-3">Matter name</span>
        <span className="hidden @3xl:block @3xl:pl-3">{say("Client")}</span>
        <span className="text-right">Files</span>
      </div>
      <LongList
        count={rows.length}
        rowHeight={(place) => (rows[place]?.decision.kind === "new" ? 48 : 100)}
        keyOf={(place) => rows[place]?.absPath ?? ""}
      >
        {(place) => {
          const row = rows[place];
          if (!row) return null;
          const isFirst = row.band !== undefined && row.band !== rows[place - 1]?.band;
          return (
            <>
              {isFirst && (
                <button
                  type="button"
                  title={say("Select / unselect all of this client's cases")}
                  onClick={() => wizard.includeBand(row.band ?? "")}
                  className="flex min-h-8 w-full items-center border-t border-line bg-canvas px-4 text-left text-ui font-semibold hover:text-action"
                >
                  <span className="truncate">{row.band}</span>
                </button>
              )}
              <CaseRow row={row} wizard={wizard} />
            </>
          );
        }}
      </LongList>
    </Paper>
  );
}

function CaseRow({ row, wizard }: { row: ImportRow; wizard: ImportWizard }) {
  const say = useSay();
  const { absPath, folderName, include, decision, targetChoice } = row;
  const target = chosenCandidate(decision, targetChoice);
  const stamp = stampOf(row, target);
  return (
    <div className={`border-t border-line px-4 py-2 ${include ? "" : "text-muted"}`}>
      <div className={`items-center gap-y-1.5 ${GRID}`}>
        <span className="col-start-1 row-start-1 grid size-6 place-items-center">
          <CheckBox
            label={`Include ${folderName}`}
            checked={include}
            onChange={(isOn) => wizard.changeOne(absPath, { include: isOn })}
          />
        </span>
        <span className="col-start-2 row-start-1 flex min-w-0 items-center gap-2">
          <span className="truncate" title={folderName}>
            {folderName}
          </span>
          {stamp}
        </span>
        <span className="row-start-1 col-start-3 text-right text-ui text-muted @3xl:col-start-5">
          {row.fileCount.toLocaleString()}
          {row.truncated && "+"}
        </span>
        {target ? (
          <>
            <span className={`truncate @3xl:pl-3 ${MATTER}`} title={target.name}>
              {target.name}
            </span>
            <span className={`truncate @3xl:pl-3 ${CLIENT}`}>{target.clientName ?? say("No client on file")}</span>
          </>
        ) : (
          <>
            <span className={MATTER}>
              <input
                type="text"
                aria-label={`Matter name for ${folderName}`}
                value={row.matterName}
                disabled={!include}
                onChange={(event) => wizard.changeOne(absPath, { matterName: event.target.value })}
                className={`h-8 truncate not-hover:not-focus:border-line disabled:border-transparent! disabled:bg-transparent! ${INPUT}`}
              />
            </span>
            <span
              className={`${CLIENT} [&_input]:not-hover:not-focus:border-line [&_input]:disabled:border-transparent! [&_input]:disabled:bg-transparent!`}
            >
              {wizard.inHouse ? <span className="pl-3">The company</span> : <ClientCombo row={row} wizard={wizard} />}
            </span>
          </>
        )}
      </div>
      {decision.kind !== "new" && (
        <div className="mt-1.5 flex flex-wrap items-start gap-x-6 gap-y-1.5 pl-9">
          <p className="min-w-0 flex-[3_1_20rem] text-small text-pretty wrap-anywhere text-muted">
            {decisionText(decision, say)}
          </p>
          <div className="min-w-0 flex-[2_1_18rem]">
            <Select
              aria-label={`Where the files in ${folderName} go`}
              disabled={!include}
              value={choiceValue(targetChoice)}
              onChange={(value) => {
                const chosen = choiceOptions(decision).find((option) => option.value === value);
                if (chosen) wizard.changeOne(absPath, { targetChoice: chosen.choice });
              }}
              options={choiceOptions(decision, say).map(({ value, label }) => ({ value, label }))}
              className="text-ui"
            />
          </div>
        </div>
      )}
    </div>
  );
}

function stampOf({ decision }: ImportRow, target: ImportCandidate | undefined) {
  if (target && decision.kind === "linked") return <Stamp tone="gold">Re-sync</Stamp>;
  if (target) return <Stamp tone="green">Re-sync · confirmed</Stamp>;
  return decision.kind === "ask" && <Stamp tone="gold">Exists?</Stamp>;
}
