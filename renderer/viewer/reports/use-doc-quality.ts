/** What the check of a draft found, and whether anybody has written in it since, this window included. */
import { useQuery } from "convex/react";
import { api } from "../../../backend/_generated/api";
import { useHasUnsentWords } from "../../editor";
import type { DocumentId } from "../document-record";
import type { DocQuality } from "./doc-quality";

export function useDocQuality(documentId: DocumentId): DocQuality | null | undefined {
  const quality = useQuery(api.docQuality.getForDocument, { documentId });
  // Without a connection the backend knows nothing of the last words, and they are as unchecked as any.
  const hasUnsentWords = useHasUnsentWords(documentId);
  return quality && hasUnsentWords ? { ...quality, isEditedSince: true } : quality;
}
