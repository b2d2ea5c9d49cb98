/*
 * Shows a picture from a download address, with the photo's details above it. The address decides
 * what is seen: undefined gives the skeleton, null an error, and one that the browser can't load
 * as a picture gives way to the download fallback.
 */
import { useState } from "react";
import type { DocumentRecord } from "../document-record";
import { BodyError, BodySkeleton } from "../loading-or-failed";
import { useDownloadUrl } from "../use-download-url";
import { FallbackRender } from "./fallback-render";
import { PhotoDetailsCard } from "./photo-details-card";

/** A picture on the dark table, below what its file says about it. */
export function ImageRender({ doc }: { doc: DocumentRecord }) {
  const { url } = useDownloadUrl(doc._id, Boolean(doc.imageRenditionKey));
  // Holds the address that failed instead of a flag, so a different address gets a new try.
  const [failed, setFailed] = useState<string>();
  if (url === null) return <BodyError message="Could not load image." />;
  if (url && failed === url) return <FallbackRender doc={doc} message="This picture is too large or damaged." />;
  if (!url) return <BodySkeleton />;
  return (
    <div className="min-h-0 flex-1 space-y-2 overflow-y-auto">
      <PhotoDetailsCard documentId={doc._id} />
      <img src={url} alt={doc.filename} decoding="async" onError={() => setFailed(url)} className="block w-full" />
    </div>
  );
}
