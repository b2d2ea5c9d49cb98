/** Citations of documents that belong to a related matter, which the matter's own list of documents does not hold. */
import { useQuery } from "convex/react";
import { createContext, useContext, useMemo } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { sanitizePathSegment, sanitizeRelPath } from "../../../shared/disk-file-names";
import { baseName, normalizeFilename } from "../../../shared/file-names";
import { RELATED_MATTERS_DIR, RELATED_WORK_PRODUCT_DIR } from "../../../shared/workspace-paths";
import type { DocumentMap } from "./citations";

export const RELATED_CITE_RE = /\[(Related Matters\/[^\]\r\n"]*?\.[A-Za-z0-9]{2,5})(?=[\s\]:,;])/g;
const MAX_CITED = 20;

export type CitedCandidate = {
  documentId: string;
  filename: string;
  relatedMatterName: string;
  relativePath?: string;
  isDraft?: boolean;
};

/** The matter whose related matters are meant; there is none outside of a matter's chat. */
export const RelatedCiteMatterContext = createContext<string | undefined>(undefined);

export function relatedCitePaths(text: string): string[] {
  const paths = new Set<string>();
  if (!text.includes(`[${RELATED_MATTERS_DIR}/`)) return [];
  for (const [, path = ""] of text.matchAll(RELATED_CITE_RE)) {
    paths.add(path.trim());
    if (paths.size === MAX_CITED) break;
  }
  return [...paths];
}

/** Most disks don't tell capitals apart. */
const isOneName = (one: string, other: string) => one.toLowerCase() === other.toLowerCase();

/** The document that a cited path names: its matter by the folder, and of two with one name the one in its place. */
export function pickCitedDocument(path: string, candidates: readonly CitedCandidate[]): string | undefined {
  const [root, folder = "", ...inner] = path.split("/");
  if (root !== RELATED_MATTERS_DIR || inner.length === 0) return undefined;
  const matter = folder.replace(/ \(\d+\)$/, "");
  const matches = candidates.filter(
    ({ relatedMatterName, filename }) =>
      isOneName(sanitizePathSegment(relatedMatterName), matter) &&
      isOneName(sanitizePathSegment(filename), inner.at(-1) ?? ""),
  );
  // A paper that was filed has the name of its draft.
  const isOfDraft = inner.length === 2 && inner[0] === RELATED_WORK_PRODUCT_DIR;
  const ofKind = matches.filter(({ isDraft = false }) => isDraft === isOfDraft);
  const found = ofKind.length > 0 ? ofKind : matches;
  const isInPlace = ({ relativePath }: CitedCandidate) =>
    relativePath !== undefined && isOneName(sanitizeRelPath(relativePath), inner.join("/"));
  return (found.find(isInPlace) ?? found[0])?.documentId;
}

export function useRelatedCiteIds(matterId: string | undefined, text: string): DocumentMap | undefined {
  // As one text, so that a growing reply asks again only when it cites another file.
  const cited = useMemo(() => relatedCitePaths(text).join("\n"), [text]);
  const filenames = useMemo(() => [...new Set(cited.split("\n").map(baseName))].filter(Boolean), [cited]);
  const isAsked = matterId !== undefined && filenames.length > 0;
  const found = useQuery(backend.relatedMattersAgent.findCitedDocuments, isAsked ? { matterId, filenames } : "skip");
  return useMemo(() => {
    if (!found) return undefined;
    const ids = cited.split("\n").flatMap((path): [string, string][] => {
      const documentId = pickCitedDocument(path, found);
      return documentId ? [[normalizeFilename(path), documentId]] : [];
    });
    return ids.length > 0 ? new Map(ids) : undefined;
  }, [cited, found]);
}

export const useRelatedCiteIdsInChat = (text: string): DocumentMap | undefined =>
  useRelatedCiteIds(useContext(RelatedCiteMatterContext), text);
