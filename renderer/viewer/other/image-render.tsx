import { useQuery } from "convex/react";
import { useState } from "react";
import { api } from "../../../backend/_generated/api";
import { BodyError, BodySkeleton } from "../body";
import type { DocumentId, DocumentRecord } from "../document-record";
import { useDownloadUrl } from "../use-download-url";
import { FallbackRender } from "./fallback-render";

/** A picture on the dark table, below what its file says about it. */
export function ImageRender({ doc }: { doc: DocumentRecord }) {
  const { url } = useDownloadUrl(doc._id, Boolean(doc.imageRenditionKey));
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

function PhotoDetailsCard({ documentId }: { documentId: DocumentId }) {
  const details = useQuery(api.photoMetadata.forDocument, { documentId });
  if (!details?.lines.length) return null;
  return (
    <section className="bg-surface p-4">
      <h3 className="mb-2 text-ui font-semibold">Photo details</h3>
      <dl className="grid grid-cols-[auto_minmax(0,1fr)] gap-x-8 gap-y-1 text-ui">
        {details.lines.map(({ label, value }) => (
          <div key={label} className="contents">
            <dt className="text-muted">{label}</dt>
            <dd className="font-mono text-small leading-5 wrap-anywhere">{value}</dd>
          </div>
        ))}
      </dl>
      <p className="mt-2 text-small text-muted">
        Read from the file's metadata, which can be edited — verify before relying on it.
      </p>
    </section>
  );
}
