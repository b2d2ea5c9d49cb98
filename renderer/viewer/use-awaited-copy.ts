/**
 * Orders the PDF copy of an open document that has none. The program that makes it may be installed while the document
 * is open, so it is asked for now and then.
 */
import { useMutation } from "convex/react";
import { useEffect } from "react";
import { api } from "../../backend/_generated/api";
import { reportOnly } from "../kit";
import type { DocumentRecord } from "./document-record";

const COPIED = ["docx", "doc", "xlsx", "pptx", "eml", "msg"];
const ASK_AGAIN_MS = 30_000;

export function useAwaitedCopy({ _id: documentId, ...doc }: DocumentRecord): void {
  const orderCopy = useMutation(api.intake.docxRender.requestRendition);
  const hasNone = doc.pdfRenditionStatus === undefined || doc.pdfRenditionStatus === "unavailable";
  const isMissing = hasNone && doc.status === "ready" && !doc.passwordLocked && COPIED.includes(doc.fileType);
  useEffect(() => {
    if (!isMissing) return;
    const ask = () => void orderCopy({ documentId }).catch(reportOnly("doc-rendition", { documentId }));
    ask();
    const timer = setInterval(ask, ASK_AGAIN_MS);
    return () => clearInterval(timer);
  }, [isMissing, documentId, orderCopy]);
}
