/** The line about running uploads that stays in sight on every page. */
import { useQuery } from "convex/react";
import { api as backend } from "../../../backend/_generated/api";
import { counted } from "../../../shared/text/counted";
import { usePlatform } from "../../platform/platform";
import { discardBatchesFor, dismissUpload, getUploadRun, getUploads } from ".";
import { type StatusStrip, statusStrip } from "./strip-words";
import { useUploadBatches, useUploads } from "./use-uploads";

/** Of a matter that was deleted, or closed to the user, nothing can be looked at any more. */
const GONE = { right: "Dismiss", title: "Their matter is no longer open to you, so these files were not added." };

function dismissAll(matterId: StatusStrip["matterId"]): void {
  discardBatchesFor(matterId);
  for (const { id } of getUploads(matterId)) dismissUpload(id);
}

/** Uploads under way in any matter, wherever the user is; leads to their matter's files. */
export function UploadStatusStrip({ min = false }: { min?: boolean }) {
  const strip = statusStrip(useUploads(), useUploadBatches(), getUploadRun);
  const matter = useQuery(backend.projects.get, strip ? { matterId: strip.matterId } : "skip");
  const { navigate } = usePlatform();
  // An intake shows its uploads itself, and its matter is nobody's yet.
  if (!strip || matter === undefined || matter?.status === "draft") return null;
  const isGone = matter === null && strip.percentage === undefined;
  const { percentage, right, title, tone } = isGone ? { ...strip, ...GONE } : strip;
  const others = strip.others > 0 && counted(strip.others, "other matter");
  const label = [strip.label, [matter?.name, others].filter(Boolean).join(" and ")].filter(Boolean).join(" · ");
  return (
    <button
      type="button"
      title={min ? `${label}\n${title}` : title}
      aria-label={label}
      onClick={() => (isGone ? dismissAll(strip.matterId) : navigate(`/matters/${strip.matterId}?section=documents`))}
      className="grid w-full grid-cols-[minmax(0,1fr)] gap-1.5 overflow-hidden rounded-control border border-line-strong bg-surface px-2.5 py-2 text-left text-small hover:border-action print:hidden"
    >
      <span role="status" className={`flex gap-2 whitespace-nowrap ${tone === "bad" ? "text-danger" : ""}`}>
        {min ? (
          <span aria-hidden="true" className="w-full text-center font-semibold tabular-nums">
            {percentage === undefined ? (right?.endsWith("%") ? right : "!") : `${percentage}%`}
          </span>
        ) : (
          <>
            <span className="min-w-0 flex-1 truncate font-medium">{label}</span>
            {right && <span className="flex-none text-muted tabular-nums">{right}</span>}
          </>
        )}
      </span>
      {percentage !== undefined && (
        <span aria-hidden="true" className="h-0.5 bg-line">
          <span className="block h-full bg-action" style={{ width: `${Math.max(2, percentage)}%` }} />
        </span>
      )}
    </button>
  );
}
