/** What the backend is doing just now with each document that it reads, for a matter or for a client's shared files. */
import { useQuery } from "convex/react";
import type { FunctionReturnType } from "convex/server";
import { useMemo } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import type { IngestProgressMap } from "./reading-progress";

/** One for all, so that screens without any progress are not drawn again for it. */
const NOTHING: IngestProgressMap = new Map();

type Lines = FunctionReturnType<typeof backend.ingestProgress.forMatter>;

function useProgressMap(lines: Lines | undefined): IngestProgressMap {
  return useMemo(() => {
    const told = (lines ?? []).flatMap(({ documentId, statusDetail }) =>
      statusDetail ? [[documentId, statusDetail] as const] : [],
    );
    return told.length > 0 ? new Map(told) : NOTHING;
  }, [lines]);
}

export const useIngestProgress = (matterId: Id<"projects"> | undefined): IngestProgressMap =>
  useProgressMap(useQuery(backend.ingestProgress.forMatter, matterId ? { matterId } : "skip"));

export const useClientIngestProgress = (partyId: Id<"parties"> | undefined): IngestProgressMap =>
  useProgressMap(useQuery(backend.ingestProgress.forClient, partyId ? { partyId } : "skip"));
