import { useQuery } from "convex/react";
import { useMemo } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import type { DocumentRecord } from "../../viewer/document-record";
import { type DraftLists, isBuildFile } from "./draft-rules";

/** All work product of the matter, and the papers that an edited copy may belong to; nothing until every list has come. */
export function useDraftLists(matterId: Id<"projects">): { lists: DraftLists; made: DocumentRecord[] } | undefined {
  const drafts = useQuery(backend.workProduct.list, { matterId });
  const made = useQuery(backend.documents.listGenerated, { matterId });
  const own = useQuery(backend.documents.listFirmWorkProduct, { matterId });
  return useMemo(() => {
    if (!drafts || !made || !own) return undefined;
    const ofDrafts = new Set(drafts.map(({ documentId }) => documentId));
    const lists = {
      drafts,
      generated: made.filter((doc) => !ofDrafts.has(doc._id) && !isBuildFile(doc)),
      own: own.filter(({ source }) => source !== "generated"),
    };
    return { lists, made };
  }, [drafts, made, own]);
}
