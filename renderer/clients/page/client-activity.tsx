/*
 * Shows the latest entries of one client's history, up to the number the parent asks for, and
 * leads from a document in them to its matter.
 */
import { useQuery } from "convex/react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { Bones, Paper } from "../../kit";
import { ActivityLedger } from "../../platform/activity/activity-ledger";
import { usePlatform } from "../../platform/platform";

/** What happened with a client and on its matters, the newest first. */
export function ClientActivity({ partyId, shown }: { partyId: Id<"parties">; shown: number }) {
  const { navigate } = usePlatform();
  // Asks for one more than is shown, up to 100: 20 shown asks for 21, and the slice below drops
  // the extra one.
  const entries = useQuery(backend.audit.listForParty, { partyId, limit: Math.min(shown + 1, 100) });
  // Undefined means still loading and draws bones; only a loaded, empty list says that there is no
  // activity.
  if (!entries || entries.length === 0) {
    return <Paper>{entries ? <p className="p-4 text-muted">No activity yet.</p> : <Bones className="p-4" />}</Paper>;
  }
  // An entry names its document, but the address needs the matter too, so it is looked up in the
  // same entries. Without a matter the click does nothing.
  const openDocument = (documentId: string) => {
    const matterId = entries.find((entry) => entry.documentId === documentId)?.matterId;
    if (matterId) navigate(`/matters/${matterId}?section=documents&doc=${documentId}`);
  };
  return <ActivityLedger entries={entries.slice(0, shown)} onOpenDocument={openDocument} />;
}
