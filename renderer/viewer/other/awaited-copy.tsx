import { useMutation } from "convex/react";
import { useEffect } from "react";
import { api } from "../../../backend/_generated/api";
import { reportOnly } from "../../kit";
import type { DocumentRecord } from "../document-record";
import { FallbackRender } from "./fallback-render";

/** A workbook or a slide deck is shown as its PDF copy. One that never got any gets it when somebody looks. */
export function AwaitedCopy({ doc }: { doc: DocumentRecord }) {
  const { _id: documentId, status, passwordLocked, pdfRenditionStatus } = doc;
  const orderCopy = useMutation(api.intake.docxRender.requestRendition);
  const isMissing = status === "ready" && !passwordLocked && pdfRenditionStatus === undefined;
  useEffect(() => {
    if (isMissing) orderCopy({ documentId }).catch(reportOnly("doc-rendition", { documentId }));
  }, [isMissing, documentId, orderCopy]);
  const isPending = pdfRenditionStatus === "pending";
  return isPending ? (
    <FallbackRender doc={doc} message="Preparing the preview — this usually takes a few seconds." />
  ) : (
    <FallbackRender doc={doc} />
  );
}
