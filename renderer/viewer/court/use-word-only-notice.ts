/** Whether to warn that a court takes this paper only as a Word file, told by its caption and the matter's court. */
import { useQuery } from "convex/react";
import { api } from "../../../backend/_generated/api";
import type { DocumentId } from "../document-record";
import { fileExt } from "../file-kinds";
import { filingDocKind } from "./filing-kind";
import { mayHaveFileFormatRule, type WordOnlyNotice, wordRequiredNotice } from "./word-only";

export function useWordRequiredNotice(documentId: DocumentId, filename: string): WordOnlyNotice | undefined {
  const isCandidate = ["docx", "doc"].includes(fileExt(filename)) && filingDocKind(filename) !== undefined;
  const forum = useQuery(api.filingForum.forDocument, isCandidate ? { documentId } : "skip");
  const readsCaption = Boolean(forum && mayHaveFileFormatRule(forum.jurisdiction));
  const captionHead = useQuery(api.filingForum.captionHead, readsCaption ? { documentId } : "skip") ?? null;
  return forum ? wordRequiredNotice(filename, { ...forum, captionHead }) : undefined;
}
