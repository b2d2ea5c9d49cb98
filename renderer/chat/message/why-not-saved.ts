/** What the card of a paper says when the firm doesn't have it as it lies on this computer. */
import type { WorkProductSyncFailure } from "../../platform/sync-failures";

export function whyNotSaved({ emptyBody, brokenRender, message }: WorkProductSyncFailure): string {
  if (emptyBody) return "it is empty. Ask Tolvo to write it again.";
  return brokenRender ? message : "it couldn't be sent. The file is safe on this computer.";
}
