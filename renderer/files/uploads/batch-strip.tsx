/*
 * Draws one line about a matter's uploads: a headline, the percentage, the time left and what was
 * skipped, refused or failed. The figures are worked out by `batchStrip` from the uploads, the
 * batches and the current run; the time left is estimated here from samples gathered as bytes go
 * out.
 */
import { useEffect, useRef, useState } from "react";
import type { Id } from "../../../backend/_generated/dataModel";
import { Spinner, Strip } from "../../kit";
import { type BatchStrip, batchStrip, nextSamples, type Sample, timeLeft } from "./strip-words";
import { useUploadBatches, useUploadRun, useUploads } from "./use-uploads";

/** How far the uploads of one matter are, over the list of its files in flight. */
export function UploadBatchStrip({ matterId }: { matterId: Id<"projects"> }) {
  const strip = batchStrip(useUploads(matterId), useUploadBatches(matterId), useUploadRun(matterId));
  // Has to stand before the early return, because hooks must run in the same order on every
  // render; it therefore accepts a missing strip.
  const estimate = useTimeLeft(strip);
  if (!strip) return null;
  const { headline, percentage, skipped, refused, failed } = strip;
  return (
    <Strip
      glyph={strip.isBusy && <Spinner />}
      progress={percentage === undefined ? undefined : { label: headline, value: percentage / 100 }}
      actions={percentage !== undefined && <strong className="font-semibold">{percentage}%</strong>}
    >
      <span className="mr-4">
        <strong className="font-semibold">{headline}</strong>
        {estimate && (
          <span className="text-soft">
            {" "}
            · {estimate.startsWith("under") ? "" : "about "}
            {estimate} left
          </span>
        )}
      </span>
      <span className="inline-flex flex-wrap gap-x-4 text-small text-muted">
        {skipped > 0 && <span>{skipped} skipped (identical content)</span>}
        {refused && <span>{refused}</span>}
        {failed > 0 && <span className="text-danger">{failed} failed — see below</span>}
      </span>
    </Strip>
  );
}

function useTimeLeft(strip: BatchStrip | undefined): string | undefined {
  const { activeCount = 0, bytesDone = 0, totalBytes = 0 } = strip ?? {};
  // Kept in a ref, as a new sample alone needn't cause another render.
  const samples = useRef<Sample[]>([]);
  const [estimate, setEstimate] = useState<string>();
  useEffect(() => {
    // Without this reset, the next run would be measured against samples of the last one, with the
    // pause between them counted as upload time.
    if (activeCount === 0) {
      samples.current = [];
      setEstimate(undefined);
      return;
    }
    // A sample is taken when one of the three figures changes, not by the clock, so a stalled
    // upload adds none.
    samples.current = nextSamples(samples.current, { at: Date.now(), bytesDone });
    const left = timeLeft(samples.current, totalBytes);
    // When no estimate can be made, the last one stays, which keeps the text from flickering.
    if (left) setEstimate(left);
  }, [activeCount, bytesDone, totalBytes]);
  return estimate;
}
