/** The files of a matter that are on their way, and those that did not make it. */
import { useMemo, useState } from "react";
import type { Id } from "../../../backend/_generated/dataModel";
import { baseName } from "../../../shared/file-names";
import { counted } from "../../../shared/text/counted";
import { Collapse, ofFirstPress, PlainButton, SteadyLabel, Strip } from "../../kit";
import { canRetryUpload, dismissUpload, retryUpload, retryUploads, type UploadRow } from ".";
import { useUploads } from "./use-uploads";

/** Four lines of three; more than the eye follows, and the rest stands in the drawer of files in work. */
const MAX_MOVING = 12;
/**
 * The list of settled rows stops after this many and the rest is only counted: 63 rows show 50 and
 * “…and 13 more”. The buttons for all rows at once still get the whole list, so they also reach
 * rows that are not drawn.
 */
const MAX_SETTLED = 50;

/**
 * Puts each row that still matters into exactly one group. A notice with an info goes to
 * `skipped`, whatever else it carries; of the others, an error or an info makes a row settled, and
 * what has neither is moving. So a row with an info but no notice stands among the settled ones
 * and reads “Skipped” there.
 */
function sortRows(rows: readonly UploadRow[]) {
  // A finished upload leaves the view here, unless it has an info that somebody should still read.
  const pending = rows.filter((row) => row.status !== "done" || row.info);
  const skipped = pending.filter((row) => row.notice && row.info);
  const visible = pending.filter((row) => !(row.notice && row.info));
  return {
    skipped,
    moving: visible.filter((row) => !row.error && !row.info),
    settled: visible.filter((row) => row.error || row.info),
  };
}

/**
 * `intake` decides only where the moving rows stand: in a folding strip of their own, or below the
 * settled ones. The folding strip is drawn even with no moving rows, because it needs to stay
 * mounted to fold away.
 */
export function UploadRows({ matterId, intake }: { matterId: Id<"projects">; intake: boolean }) {
  const rows = useUploads(matterId);
  // Keyed on `rows`, so the three groups stay the same arrays until the uploads change.
  // MovingInIntake compares its rows by identity and relies on that.
  const { skipped, moving, settled } = useMemo(() => sortRows(rows), [rows]);
  return (
    <>
      {intake && <MovingInIntake rows={moving} />}
      {(settled.length > 0 || (moving.length > 0 && !intake)) && (
        <Strip glyph={null}>
          <div className="grid gap-2">
            {settled.length > 1 && <AllAtOnce rows={settled} />}
            {settled.length > 0 && (
              // A folder can bring dozens, and the case file begins below them.
              <div className="grid max-h-52 gap-2 overflow-y-auto py-1">
                {settled.slice(0, MAX_SETTLED).map((row) => (
                  <SettledRow key={row.id} row={row} />
                ))}
                {settled.length > MAX_SETTLED && (
                  <p className="text-small text-muted">…and {settled.length - MAX_SETTLED} more</p>
                )}
              </div>
            )}
            {!intake && moving.length > 0 && <Moving rows={moving} />}
          </div>
        </Strip>
      )}
      {skipped.length > 0 && <Skipped rows={skipped} />}
    </>
  );
}

/** The same in words, for those who hear the page. */
export function SpokenUploads({ matterId }: { matterId: Id<"projects"> }) {
  const rows = useUploads(matterId);
  // The same sorting as in UploadRows, so that the spoken counts agree with what is seen. The
  // paragraph stays on the page even when its text is empty, since screen readers announce changes
  // inside a status region that is already there.
  const { skipped, moving, settled } = useMemo(() => sortRows(rows), [rows]);
  return (
    <p className="sr-only" role="status">
      {spoken(moving.length, settled, skipped.length)}
    </p>
  );
}

/**
 * Counts only the settled rows that have an error as failed; those with just an info are not
 * spoken. A part with a count of zero is left out with its comma, and three zeros give an empty
 * string.
 */
function spoken(moving: number, settled: readonly UploadRow[], skipped: number): string {
  const failed = settled.filter((row) => row.error).length;
  return [
    ...(moving > 0 ? [`Uploading ${counted(moving, "file")}`] : []),
    ...(failed > 0 ? [`${counted(failed, "upload")} failed`] : []),
    ...(skipped > 0 ? [`${counted(skipped, "file")} skipped`] : []),
  ].join(", ");
}

/**
 * “Retry all” appears from two retryable rows on, as a single one has its own button in
 * SettledRow. “Dismiss all” takes every row given, retryable or not.
 */
function AllAtOnce({ rows }: { rows: readonly UploadRow[] }) {
  const retryable = rows.filter((row) => canRetryUpload(row.id));
  return (
    <div className="flex flex-wrap items-center justify-end gap-2">
      <span className="mr-auto text-small text-muted">{counted(rows.length, "file")} not added</span>
      {retryable.length > 1 && (
        <PlainButton size="sm" look="soft" onClick={() => retryUploads(retryable.map((row) => row.id))}>
          Retry all
        </PlainButton>
      )}
      <PlainButton size="sm" onClick={() => rows.forEach((row) => void dismissUpload(row.id))}>
        Dismiss all
      </PlainButton>
    </div>
  );
}

/**
 * The error wins over the info in word, colour and text: a row with both reads “Failed” and shows
 * the error.
 */
function SettledRow({ row }: { row: UploadRow }) {
  return (
    <div className="flex flex-wrap items-start justify-end gap-x-2 gap-y-1">
      <p className="min-w-0 flex-1 basis-64 wrap-anywhere">
        <bdi className="mr-3 font-medium">{row.filename}</bdi>
        <span className={`text-small ${row.error ? "text-danger" : "text-soft"}`}>
          {row.error ? "Failed" : "Skipped"} — {row.error ?? row.info}
        </span>
      </p>
      {canRetryUpload(row.id) && (
        <PlainButton size="sm" look="soft" className="-my-1" onClick={ofFirstPress(() => retryUpload(row.id))}>
          Retry
        </PlainButton>
      )}
      <PlainButton size="sm" className="-my-1" onClick={ofFirstPress(() => dismissUpload(row.id))}>
        Dismiss
      </PlainButton>
    </div>
  );
}

const WORDS = { queued: "Waiting…", last: "Finalizing…" };
const INTAKE_WORDS = { queued: "Waiting", last: "Finishing" };

/**
 * Rows beyond MAX_MOVING are left out without a count. Each item is 27px high and the list at most
 * 108px at the usual root size, which is four lines; with two columns only eight of the twelve
 * files are seen. The bar is at least 2% wide, so a file at zero still shows one.
 */
function Moving({ rows, words = WORDS }: { rows: readonly UploadRow[]; words?: typeof WORDS }) {
  return (
    <ul className="grid max-h-27 grid-cols-[repeat(auto-fill,minmax(min(100%,230px),1fr))] gap-x-8 overflow-hidden text-small">
      {rows.slice(0, MAX_MOVING).map((row) => (
        <li key={row.id} className="h-[27px]">
          <span className="flex gap-3 leading-5">
            <bdi title={row.filename} className="min-w-0 flex-1 truncate">
              {baseName(row.filename)}
            </bdi>
            <span className="flex-none text-muted">{stateOf(row, words)}</span>
          </span>
          <span aria-hidden="true" className="mt-0.5 block h-px bg-line-strong">
            <span className="block h-full bg-action" style={{ width: `${Math.max(2, row.progress * 100)}%` }} />
          </span>
        </li>
      ))}
    </ul>
  );
}

/**
 * A note of the row's own goes first, then waiting, then progress. Only a progress of exactly 1
 * gives the closing word: 0.424 shows “42%”, and 0.996 rounds to “100%”.
 */
function stateOf(row: UploadRow, words: typeof WORDS): string {
  if (row.note) return row.note;
  if (row.status === "queued") return words.queued;
  return row.progress === 1 ? words.last : `${Math.round(row.progress * 100)}%`;
}

/** Keeps its last files in view while it folds away after them. */
function MovingInIntake({ rows }: { rows: readonly UploadRow[] }) {
  const [held, setHeld] = useState(rows);
  // Setting state while rendering makes React run this component again at once, now with `held`
  // equal to `rows`, so it settles after one extra pass. An empty list is never held; the last
  // files therefore stay drawn while Collapse closes.
  if (rows.length > 0 && rows !== held) setHeld(rows);
  return (
    <Collapse open={rows.length > 0} openMs={260} closeMs={220}>
      <Strip glyph={null}>
        <Moving rows={held} words={INTAKE_WORDS} />
      </Strip>
    </Collapse>
  );
}

/**
 * Mounted only while something is skipped, so after “Clear” the next skipped files start folded
 * again. The open list has no limit on its rows and scrolls instead.
 */
function Skipped({ rows }: { rows: readonly UploadRow[] }) {
  const [isOpen, setIsOpen] = useState(false);
  return (
    <Strip
      glyph={null}
      actions={
        <>
          <PlainButton size="sm" aria-expanded={isOpen} onClick={() => setIsOpen(!isOpen)}>
            <SteadyLabel show={isOpen ? "Hide" : "Show"} labels={["Hide", "Show"]} />
          </PlainButton>
          <PlainButton size="sm" onClick={() => rows.forEach((row) => void dismissUpload(row.id))}>
            Clear
          </PlainButton>
        </>
      }
    >
      {counted(rows.length, "file")} skipped as identical to files already on file
      {isOpen && (
        <ul className="mt-2 grid max-h-60 gap-1 overflow-y-auto text-small text-soft">
          {rows.map((row) => (
            <li key={row.id}>
              <bdi>{row.filename}</bdi> — {row.info}
            </li>
          ))}
        </ul>
      )}
    </Strip>
  );
}
