import type { DocumentRecord } from "../document-record";
import { FallbackRender } from "./fallback-render";

/** A workbook or a slide deck is shown as its PDF copy. */
export const AwaitedCopy = ({ doc }: { doc: DocumentRecord }) =>
  doc.pdfRenditionStatus === "pending" ? (
    <FallbackRender doc={doc} message="Preparing the preview — this usually takes a few seconds." />
  ) : (
    <FallbackRender doc={doc} />
  );
