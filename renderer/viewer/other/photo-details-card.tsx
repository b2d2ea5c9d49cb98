/** What a photo's file says about the picture, with the warning that such details can be edited. */
import { useQuery } from "convex/react";
import { api } from "../../../backend/_generated/api";
import type { DocumentId } from "../document-record";

/**
 * The lines arrive as finished pairs of label and value. The label is also the React key, so it
 * has to be unique within one photo.
 */
export function PhotoDetailsCard({ documentId }: { documentId: DocumentId }) {
  const details = useQuery(api.photoMetadata.forDocument, { documentId });
  // Covers a query still loading, a null answer and an empty list alike: the picture then stands
  // without a card, and without the warning that belongs to it.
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
