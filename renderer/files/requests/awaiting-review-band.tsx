/*
 * Draws two bands above the received work from a single live query: requests that still run, and
 * files waiting for a decision. Each request goes to OpenRequest, while all pending files go to
 * ReceivedFiles together. A change in the query's result redraws both bands, so nothing is kept in
 * state here.
 */
import { useQuery } from "convex/react";
import { Inbox, Link } from "lucide-react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { askedCount } from "../../../shared/documents/review-queue";
import { WaitingBand, Waits } from "../../kit";
import { OpenRequest } from "./open-request";
import { ReceivedFiles } from "./received-files";

/** Open requests for files, and what came in by them until somebody lets it into the case file. */
export function AwaitingReviewBand({ matterId, canWrite }: { matterId: Id<"projects">; canWrite: boolean }) {
  const listing = useQuery(backend.fileRequests.listByMatter, { matterId });
  const live = listing?.requests.filter((request) => request.live) ?? [];
  const pending = listing?.pending ?? [];
  // Also covers the time while the query loads, when both lists fall back to empty. With two live
  // requests and no files, both bands are drawn, the second with a count of 0.
  if (live.length === 0 && pending.length === 0) return null;
  return (
    <>
      {live.length > 0 && (
        <WaitingBand glyph={<Link className="icon" />} label="Open file requests" count={live.length}>
          <ul>
            {live.map((request) => (
              <OpenRequest key={request._id} request={request} canWrite={canWrite} />
            ))}
          </ul>
        </WaitingBand>
      )}
      <WaitingBand
        glyph={<Inbox className="icon" />}
        label="Awaiting review"
        count={pending.length > 0 ? <Waits>{askedCount(pending.length)}</Waits> : 0}
      >
        <ReceivedFiles matterId={matterId} pending={pending} />
      </WaitingBand>
    </>
  );
}
