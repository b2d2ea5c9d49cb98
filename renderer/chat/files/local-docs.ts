/**
 * Papers of research without a matter are kept on this computer and not in a matter's documents. Where such a chat
 * shows, what its replies name is looked for among those files.
 */
import { createContext, useContext, useEffect, useMemo, useState } from "react";
import type { DeskGeneratedFileEntry } from "../../../bridge/records";
import { normalizeFilename } from "../../../shared/file-names";
import { errName, reportCaught, useLatest } from "../../kit";
import { usePlatform } from "../../platform/platform";

const SETTLING_POLL_MS = 2500;

export type LocalGeneratedFile = DeskGeneratedFileEntry;
export type DocumentReference = { path?: string; filename: string };
export type LocalDocs = {
  organizationId: string;
  /** This window can see the computer's files. */
  available: boolean;
  loaded: boolean;
  /** The newest reply still streams. */
  settling: boolean;
  resolve: (reference: DocumentReference) => LocalGeneratedFile | undefined;
  open: (file: LocalGeneratedFile) => void;
};

export const LocalDocsContext = createContext<LocalDocs | undefined>(undefined);
export const useLocalDocs = (): LocalDocs | undefined => useContext(LocalDocsContext);

export const cleanRel = (path: string): string =>
  path
    .trim()
    .replaceAll("\\", "/")
    .replace(/^(?:\.\/)+/, "");
export const baseOf = (path: string): string => cleanRel(path).split("/").at(-1) ?? "";

/** The file that a reply means: by its path, else the newest of that name. */
export function findLocalGenerated(
  files: readonly LocalGeneratedFile[],
  { path, filename }: DocumentReference,
): LocalGeneratedFile | undefined {
  if (path) {
    const loose = normalizeFilename(path);
    const found =
      files.find(({ relativePath }) => relativePath === cleanRel(path)) ??
      files.find(({ relativePath }) => normalizeFilename(relativePath) === loose);
    if (found) return found;
  }
  const named = (name: string) =>
    files.filter(({ fileName }) => normalizeFilename(fileName) === normalizeFilename(name));
  const candidates = named(baseOf(path ?? filename) || filename);
  const [first, ...others] = candidates.length > 0 || !path ? candidates : named(baseOf(filename));
  return others.reduce((newest, file) => (newest && file.modified > newest.modified ? file : newest), first);
}

export type LocalDocState = "desktop-only" | "ready" | "saving" | "elsewhere";

export function localDocState(facts: {
  available: boolean;
  found: boolean;
  loaded: boolean;
  settling: boolean;
}): LocalDocState {
  if (!facts.available) return "desktop-only";
  if (facts.found) return "ready";
  return !facts.loaded || facts.settling ? "saving" : "elsewhere";
}

export function useDeskLocalDocs(options: {
  organizationId: string;
  /** Any text that changes when the folder may have. */
  refreshKey: string;
  settling: boolean;
  onOpen: (file: LocalGeneratedFile) => void;
}): LocalDocs {
  const { organizationId, refreshKey, settling } = options;
  const { personalGenerated } = usePlatform();
  const [files, setFiles] = useState<LocalGeneratedFile[]>([]);
  const [loaded, setLoaded] = useState(false);
  const onOpen = useLatest(options.onOpen);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key stands for what the folder may hold by now
  useEffect(() => {
    let isCurrent = true;
    const look = async () => {
      try {
        const listed = await personalGenerated.list(organizationId);
        if (isCurrent) setFiles((known) => (isSameList(known, listed) ? known : listed));
      } catch (error) {
        reportCaught("desk-local-docs", errName(error));
      }
      if (isCurrent) setLoaded(true);
    };
    void look();
    const timer = settling ? setInterval(look, SETTLING_POLL_MS) : undefined;
    return () => {
      isCurrent = false;
      clearInterval(timer);
    };
  }, [personalGenerated, organizationId, refreshKey, settling]);
  return useMemo(
    () => ({
      organizationId,
      available: true,
      loaded,
      settling,
      resolve: (reference) => findLocalGenerated(files, reference),
      open: (file) => onOpen.current(file),
    }),
    [organizationId, files, loaded, settling, onOpen],
  );
}

const isSameList = (one: LocalGeneratedFile[], other: LocalGeneratedFile[]): boolean =>
  one.length === other.length &&
  one.every((file, at) =>
    (["relativePath", "modified", "fileSize"] as const).every((field) => file[field] === other[at]?.[field]),
  );
