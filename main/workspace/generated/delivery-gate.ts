/** Every generated file passes here before anybody sees it as finished: the checks look at it one after another. */
import type { ReviewFlags } from "../../../bridge/records";
import type { ReportError } from "../../../shared/reports";
import { isWaiting } from "../../legal/paper-checks/record/texts-still-coming";
import type { DeliverableScan, FilingSetVerdict } from "../../legal/paper-checks/types";

/** The paper as the checks before have left it. */
export type CheckedPaper = {
  matterId: string;
  matterRoot: string;
  /** From the matter's root. */
  path: string;
  absPath: string;
  scan: DeliverableScan;
  flags: ReviewFlags;
};

/** `filingSet` is null when the paper was looked at and belongs to no set. */
export type Findings = Partial<ReviewFlags> & { scan?: DeliverableScan; filingSet?: FilingSetVerdict | null };

export type DeliveryCheck = {
  /** `sound`: only while the file could be read and has no defect. `text`: only when there is text to judge as well. */
  needs: "file" | "sound" | "text";
  /** A failure is reported under this area and the other checks go on; without it the whole gate fails. */
  guardedAs?: string;
  run(paper: CheckedPaper): Promise<Findings | undefined>;
};

const GATE_REUSE_MS = 120_000;

type Remembered = { size: number; modifiedMs: number; storedAt: number; flags: ReviewFlags };

export type DeliveryGate = ReturnType<typeof createDeliveryGate>;

export function createDeliveryGate({
  checks,
  matterRoot,
  reportError,
  onWaiting = () => undefined,
  now = Date.now,
}: {
  checks: readonly DeliveryCheck[];
  matterRoot: (matterId: string) => string;
  reportError: ReportError;
  /** Hears of papers whose checks could not look at the whole record yet. */
  onWaiting?: (matterId: string, path: string) => void;
  now?: () => number;
}) {
  /** What each paper was last told of the others in its filing set, by matter. */
  const told = new Map<string, Map<string, string[]>>();
  const memo = new Map<string, Map<string, Remembered>>();

  function judgeSet(
    { matterId, path, flags }: CheckedPaper,
    set: FilingSetVerdict | null,
    onCleared?: (paths: string[]) => void,
  ): void {
    if (set?.defect) {
      const { detail, rules } = set.defect;
      flags.renderDefect = { code: "filing_set", detail, rules };
    }
    const ofMatter = told.get(matterId) ?? new Map<string, string[]>();
    told.set(matterId, ofMatter);
    ofMatter.delete(path);
    if (!set) return;
    ofMatter.set(path, set.members[path] ?? []);
    const cleared = Object.entries(set.members)
      .filter(([member, codes]) => ofMatter.get(member)?.some((code) => !codes.includes(code)))
      .map(([member]) => member);
    if (cleared.length === 0 || !onCleared) return;
    for (const member of cleared) ofMatter.delete(member);
    onCleared(cleared);
  }

  return {
    /** `onCleared` hears of other papers that this one's repair has put right. */
    async run(
      matterId: string,
      path: string,
      absPath: string,
      onCleared?: (paths: string[]) => void,
    ): Promise<ReviewFlags> {
      const flags: ReviewFlags = { scanned: false, hits: [], citationsSwept: false };
      const scan: DeliverableScan = { scanned: false, hits: [] };
      const paper: CheckedPaper = { matterId, matterRoot: matterRoot(matterId), path, absPath, scan, flags };
      for (const check of checks) {
        if (!isReadyFor(check, paper)) continue;
        try {
          const { hits = [], scan: read, filingSet, ...found } = (await check.run(paper)) ?? {};
          flags.hits.push(...hits);
          Object.assign(flags, found);
          paper.scan = read ?? paper.scan;
          if (filingSet !== undefined) judgeSet(paper, filingSet, onCleared);
        } catch (error) {
          if (!check.guardedAs) throw error;
          console.warn(`[delivery-gate] a check failed (${check.guardedAs}) for ${absPath}:`, error);
          reportError(check.guardedAs, error);
        }
      }
      if (flags.hits.some(isWaiting)) onWaiting(matterId, path);
      return flags;
    },

    remember(matterId: string, path: string, size: number, modifiedMs: number, flags: ReviewFlags): void {
      const ofMatter = memo.get(matterId) ?? new Map<string, Remembered>();
      memo.set(matterId, ofMatter.set(path, { size, modifiedMs, storedAt: now(), flags }));
    },

    /** What was found a moment ago on the same version of the file. */
    recall(matterId: string, path: string, size: number, modifiedMs: number): ReviewFlags | undefined {
      const found = memo.get(matterId)?.get(path);
      const isSame = found?.size === size && found.modifiedMs === modifiedMs;
      return isSame && now() - found.storedAt <= GATE_REUSE_MS ? found.flags : undefined;
    },

    forget(matterId: string, path?: string): void {
      if (path === undefined) memo.delete(matterId);
      else memo.get(matterId)?.delete(path);
    },
  };
}

function isReadyFor({ needs }: DeliveryCheck, { flags, scan }: CheckedPaper): boolean {
  const isSound = flags.scanned && !flags.emptyBody && !flags.renderDefect;
  return needs === "file" || (isSound && (needs === "sound" || (scan.units?.length ?? 0) > 0));
}
