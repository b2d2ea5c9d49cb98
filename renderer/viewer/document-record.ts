/** A document's record as every screen reads it: whether it is a draft, and whether it has a PDF copy. */
import type { FunctionReturnType } from "convex/server";
import type { api } from "../../backend/_generated/api";
import type { Id } from "../../backend/_generated/dataModel";

export type DocumentId = Id<"documents">;
/** A document as every screen reads it; null stands for one that is gone or closed to the user. */
export type DocumentRecord = NonNullable<FunctionReturnType<typeof api.documents.get>>;
export type ExtractedPage = FunctionReturnType<typeof api.documents.getExtractedPages>[number];
export type DocumentVersion = FunctionReturnType<typeof api.documents.listVersions>[number];

type Draftable = Pick<DocumentRecord, "matterId" | "source" | "provenance" | "fileType">;

/** A paper of the matter that is still written on. */
export const isDraft = ({ matterId, source, provenance, fileType }: Draftable): boolean =>
  matterId !== undefined && (source === "generated" || (provenance === "firm_work_product" && fileType === "docx"));

export const hasPdfCopy = (doc: Pick<DocumentRecord, "pdfRenditionStatus" | "pdfRenditionKey">): boolean =>
  doc.pdfRenditionStatus === "ready" && Boolean(doc.pdfRenditionKey);

export const webHost = (address: string): string =>
  URL.canParse(address) ? new URL(address).hostname.replace(/^www\./, "") : "web page";
