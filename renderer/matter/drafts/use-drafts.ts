import { useQuery } from "convex/react";
import { useMemo } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import type { DocumentRecord } from "../../viewer/document-record";
import { isBuildFile, type WorkProductItem } from "./draft-rules";

export type DraftLists = { drafts: WorkProductItem[]; generated: DocumentRecord[]; own: DocumentRecord[] };
export type SendTarget = { _id: Id<"projects">; name: string };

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

/** Where the firm only watches a matter, its papers go to the related one in which it acts. */
export function useSendTarget(matterId: Id<"projects">): SendTarget | undefined {
  const isObserved = useQuery(backend.projects.get, { matterId })?.firmRole === "observer";
  const links = useQuery(backend.matterAssociations.listForMatter, isObserved ? { matterId } : "skip");
  return links
    ?.map(({ otherMatter }) => otherMatter)
    .find(({ firmRole, status }) => firmRole !== "observer" && status !== "archived");
}
