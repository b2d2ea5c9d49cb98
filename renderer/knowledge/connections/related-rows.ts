/** The matters that a matter is, or could be, connected with, each of them once. */
import type { FunctionReturnType } from "convex/server";
import type { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import type { Say } from "../../../shared/edition-words";
import { capitalized } from "../../../shared/text/capitalized";
import { counted } from "../../../shared/text/counted";
import type { MatterStatus } from "../../platform/matter/matters-ledger";
import { typeLabel } from "./link-types";

/**
 * These types follow what the backend queries return, so a changed field there shows up here as a
 * type error.
 */
export type MatterLink = FunctionReturnType<typeof backend.matterAssociations.listForMatter>[number];
export type MatterPool = FunctionReturnType<typeof backend.matterPools.listForMatter>[number];
export type SameClientMatter = FunctionReturnType<typeof backend.matterAssociations.listSameClientMatters>[number];
export type FirmMatter = FunctionReturnType<typeof backend.projects.list>[number];

/**
 * `kind` tells which id is present: a row from a pool carries the pool's id, a row from a link the
 * association's, and an apart row none.
 */
type Connection =
  | { kind: "pool"; poolId: Id<"matterPools"> }
  | { kind: "link"; associationId: Id<"matterAssociations">; needsReview: boolean }
  | { kind: "apart" };

export type RelatedRow = {
  matterId: Id<"projects">;
  name: string;
  matterType?: string;
  status: MatterStatus;
  observed: boolean;
  updatedAt?: number;
  stamp: string;
  tone: "accent" | "warning" | "plain";
  subline: string;
  /** Closed to the user, and so to Tolvo when it works for them. */
  mayOpen: boolean;
  /** Whether Tolvo, asked here by the user, looks into it. */
  isReached: boolean;
  connection: Connection;
};

/**
 * Each list may be missing, because a query that is still loading gives undefined. relatedRows
 * treats a missing list as empty, so rows can be built before everything has arrived.
 */
type Sources = {
  pools?: readonly MatterPool[];
  links?: readonly MatterLink[];
  sameClient?: readonly SameClientMatter[];
  firmMatters?: readonly Pick<FirmMatter, "_id" | "matterType" | "status" | "firmRole" | "updatedAt">[];
};

const CLOSED_TO_USER = "you can’t open it, so Tolvo doesn’t read it for you";

/** Pools before links: a matter that is both is reached through the pool. */
export function relatedRows(
  { pools = [], links = [], sameClient = [], firmMatters = [] }: Sources,
  say: Say,
): RelatedRow[] {
  const known = new Map(firmMatters.map((matter) => [matter._id, matter]));
  // The firm's list wins over the status passed in: a pool member that is "on_hold" there but
  // "active" in the list reads as active. A matter that the list lacks keeps the passed status,
  // has no type or date, and counts as not observed.
  const factsOf = (matterId: Id<"projects">, status: MatterStatus) => {
    const matter = known.get(matterId);
    return {
      matterType: matter?.matterType,
      status: matter?.status ?? status,
      observed: matter?.firmRole === "observer",
      updatedAt: matter?.updatedAt,
    };
  };
  // Gives one row for each membership, so a matter in two pools occurs twice until the filter at
  // the end.
  const pooled = pools.flatMap((pool) =>
    pool.members.map(
      ({ _id, name, status, mayOpen }): RelatedRow => ({
        matterId: _id,
        name,
        ...factsOf(_id, status),
        stamp: `${pool.name} · pool`,
        tone: "accent",
        subline: !pool.corpusActive
          ? "Corpus blocked — review conflicts on the pool"
          : mayOpen
            ? "Sees this matter’s files, and this one sees its"
            : capitalized(CLOSED_TO_USER),
        mayOpen,
        isReached: pool.corpusActive && mayOpen,
        connection: { kind: "pool", poolId: pool.poolId },
      }),
    ),
  );
  const linked = links.map((link): RelatedRow => {
    const { _id, name, mayOpen } = link.otherMatter;
    // The stamp warns whenever a review is outstanding, but the connection's own needsReview is
    // also tied to mayOpen. A closed matter can thus read "review conflicts" while its connection
    // asks for no review.
    const needsReview = link.crossClient && !link.conflictReviewed;
    return {
      matterId: _id,
      name,
      ...factsOf(_id, "active"),
      ...linkStamp(link, needsReview),
      subline: linkSubline(link, say),
      mayOpen,
      isReached: link.corpusActive && mayOpen,
      connection: { kind: "link", associationId: link.associationId, needsReview: needsReview && mayOpen },
    };
  });
  // The query's remaining fields are spread first, so the fixed values below take precedence over
  // them.
  const apart = sameClient.map(
    ({ _id, ...matter }): RelatedRow => ({
      ...matter,
      matterId: _id,
      mayOpen: true,
      isReached: false,
      stamp: "not connected",
      tone: "plain",
      subline: "Tolvo can’t see its files from here",
      connection: { kind: "apart" },
    }),
  );
  const seen = new Set<string>();
  // The order of the three lists decides which row survives, as the first one for an id is kept.
  // `add` returns the set, which is truthy, so a new id passes and is remembered in one step. With
  // one, two, two, three from pools, one, four from links and three, five apart, what remains is
  // one, two, three, four, five.
  return [...pooled, ...linked, ...apart].filter(({ matterId }) => !seen.has(matterId) && seen.add(matterId));
}

function linkStamp({ shareCorpus }: MatterLink, needsReview: boolean): Pick<RelatedRow, "stamp" | "tone"> {
  // An outstanding review comes before sharing, so even a link that shares no corpus is stamped
  // with the warning.
  if (needsReview) return { stamp: "linked · review conflicts", tone: "warning" };
  return { stamp: shareCorpus ? "linked · corpus shared" : "linked only", tone: "accent" };
}

/** The note is the lawyer's own, and stays as written. */
function linkSubline(link: MatterLink, say: Say): string {
  const { type, directed, viewedIsFrom, shareCorpus, corpusActive, note, otherMatter } = link;
  // The arrow marks a directed link seen from its far end; an undirected one reads the same from
  // both sides.
  const way = directed && !viewedIsFrom ? " ←" : "";
  // The checks run from sharing to activity to access. A matter closed to the user is named as
  // such just when its corpus is shared and active; otherwise the earlier reason stands.
  const corpus = !shareCorpus
    ? "corpus not shared"
    : corpusActive
      ? otherMatter.mayOpen
        ? "corpus shared with the agent"
        : CLOSED_TO_USER
      : say("different client — review before the agent uses it");
  // Filtering drops a missing or empty note, so no separator is left dangling.
  return [typeLabel(type) + way, corpus, note].filter(Boolean).join(" · ");
}

export const isApart = (row: RelatedRow): boolean => row.connection.kind === "apart";

/** Beside the section's title: how much is connected. */
export function connectionCount(pools: number, connected: number): string {
  const matters = counted(connected, "matter");
  return pools === 0 ? matters : `${counted(pools, "pool")} · ${matters}`;
}

/** What the folded section tells. */
export function connectionSummary(
  pools: readonly Pick<MatterPool, "name">[],
  library: { enabled: boolean; fileCount: number } | null | undefined,
  apart: number,
  say: Say,
): string {
  // Parts that don't apply become false or undefined and are filtered out. If nothing is left, the
  // join gives an empty string and the fallback shows; two apart matters alone still read "2 not
  // connected".
  const parts = [
    ...pools.map(({ name }) => `${name} (pool)`),
    library?.enabled && say`Client documents · ${library.fileCount}`,
    apart > 0 && `${apart} not connected`,
  ];
  return parts.filter(Boolean).join(" · ") || "Nothing connected yet";
}
