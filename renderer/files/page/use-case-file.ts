/** The documents of the Files page: read live, narrowed by set, designation and search. */
import { usePaginatedQuery, useQuery } from "convex/react";
import { useEffect, useMemo, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { errName, MIN_SEARCH_CHARS, reportCaught } from "../../kit";
import { withNumbers } from "../../platform/matter/numbered-names";
import { summarizeFolders } from "../folders/folder-mapping-rules";
import { allFolderPaths } from "../folders/folder-tree";
import { type Designation, isInCaseFile, layOutRows, openCaseFile, searchIn } from "./case-file";
import type { Corpus } from "./use-calm-corpus";

type MatterId = Id<"projects">;
export type SetId = Id<"documentSets">;

/**
 * Size of the first page of members and of each further one.
 */
const MEMBERS_PAGE = 1000;

/**
 * Derived from the hook, so a field added to its result reaches the components without a second
 * declaration.
 */
export type CaseFileView = ReturnType<typeof useCaseFile>;

/**
 * Narrows in stages: rows are numbered, then filtered by designation and set, then searched, then
 * laid out with the open folders. Each stage is memoized on what it reads, so typing a query
 * repeats the search and the layout but not the filtering, and opening a folder repeats only the
 * layout.
 */
export function useCaseFile(matterId: MatterId, { rows: received, isWhole }: Pick<Corpus, "rows" | "isWhole">) {
  // Stays undefined until rows have come, so that "not yet" can be told from an empty matter.
  const rows = useMemo(() => received && withNumbers(received), [received]);
  const [query, setQuery] = useState("");
  const [designation, setDesignation] = useState<Designation>("all");
  const [activeSetId, setActiveSetId] = useState<SetId>();
  const [isArchiveOpen, setIsArchiveOpen] = useState(false);
  const { openFolders, toggleFolder } = useOpenFolders(matterId);

  const sets = useQuery(backend.documentSets.listForMatter, { matterId });
  // Only the id is kept as state and the set is looked up each time. A rename shows at once, and
  // an id that is no longer in the list counts as no set.
  const activeSet = sets?.find(({ id }) => id === activeSetId);
  const { members, hasAll } = useMembers(matterId, activeSet?.id);
  // Members that arrive later run this again, so a large set fills up step by step.
  const file = useMemo(() => openCaseFile(rows ?? [], { designation, members }), [rows, designation, members]);

  // Spaces at the ends don't count towards the minimum length; a shorter query leaves the list as
  // it is.
  const sought = query.trim();
  const isSearching = sought.length >= MIN_SEARCH_CHARS;
  // Undefined means that no search is on, while a search without hits gives a result of its own.
  // Searching `listed` keeps set and designation in force.
  const found = useMemo(() => (isSearching ? searchIn(file.listed, sought) : undefined), [file, isSearching, sought]);
  const archived = useMemo(
    () => (isSearching ? searchIn(file.archived, sought) : file.archived),
    [file, isSearching, sought],
  );
  const shown = useMemo(
    () => layOutRows({ tree: file.tree, archived, found, openFolders, isArchiveOpen }),
    [file, archived, found, openFolders, isArchiveOpen],
  );
  const whole = useMemo(() => rows?.filter(isInCaseFile), [rows]);
  return {
    ...file,
    /** Every document of the matter; absent until the first of them have come. */
    rows,
    /** The case file whatever the filters. */
    whole,
    /** `rows` hold all of them. */
    hasAllRows: isWhole,
    /** Nothing that belongs in the list is still on its way: neither documents nor members of the chosen set. */
    isWhole: isWhole && hasAll,
    shown,
    found,
    query,
    setQuery,
    sets: sets ?? [],
    activeSet,
    setActiveSetId,
    designation,
    setDesignation,
    toggleFolder,
    toggleArchive: () => setIsArchiveOpen(!isArchiveOpen),
    folderPaths: useMemo(() => allFolderPaths(rows ?? []), [rows]),
    /** Half a list would offer halves of folders. */
    foldersToMap: useMemo(() => (isWhole ? summarizeFolders(whole ?? []) : []), [whole, isWhole]),
    isDesignated: useMemo(() => rows?.some(({ evidenceStatus }) => evidenceStatus) ?? false, [rows]),
  };
}

/** Absent without a set; while they are still arriving, those that have come. */
function useMembers(
  matterId: MatterId,
  setId: SetId | undefined,
): { members?: ReadonlySet<Id<"documents">>; hasAll: boolean } {
  // "skip" keeps the query from running while no set is chosen.
  const { results, status, loadMore } = usePaginatedQuery(
    backend.documentSets.membershipForMatter,
    setId ? { matterId, setId } : "skip",
    { initialNumItems: MEMBERS_PAGE },
  );
  // Fetches page after page without being asked, because a filter over half the members would hide
  // documents that belong to the set. A set of 2,500 needs about three pages. While one is loading
  // the status is a different one, so no page is requested twice.
  useEffect(() => {
    if (status === "CanLoadMore") loadMore(MEMBERS_PAGE);
  }, [status, loadMore]);
  // Undefined switches the filter off, whereas an empty set would let no document through.
  const members = useMemo(
    () => (setId ? new Set(results.map(({ documentId }) => documentId)) : undefined),
    [setId, results],
  );
  // Without a set there is nothing to wait for, so the list isn't held back as incomplete.
  return { members, hasAll: !setId || status === "Exhausted" };
}

/**
 * Remembers the open folders in local storage, under a key for each matter. Storage is read once,
 * for the first state; after that the state leads and storage follows.
 */
function useOpenFolders(matterId: MatterId) {
  const key = `tolvo-law.caseFiles.expanded.${matterId}`;
  const [openFolders, setOpenFolders] = useState(() => readPaths(key));
  const toggleFolder = (path: string) => {
    // A copy, because React would take the same object, changed in place, for no change.
    const next = new Set(openFolders);
    // `delete` tells whether the path was there: an open folder is closed by it, and for a closed
    // one it returns false and the path is added.
    if (!next.delete(path)) next.add(path);
    setOpenFolders(next);
    try {
      // Written after the state is set, so a full or blocked storage costs only the remembering,
      // and the folder still opens.
      localStorage.setItem(key, JSON.stringify([...next]));
    } catch (error) {
      reportCaught("storage", errName(error), { key: "documents.expanded" });
    }
  };
  return { openFolders, toggleFolder };
}

/**
 * Takes nothing in storage for granted. A missing key reads as an empty list, `["A", 3]` keeps
 * only "A", and an object, broken JSON or blocked storage gives an empty set, so that all folders
 * start closed.
 */
function readPaths(key: string): ReadonlySet<string> {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(key) ?? "[]");
    return new Set(Array.isArray(stored) ? stored.filter((path) => typeof path === "string") : []);
  } catch {
    return new Set();
  }
}
