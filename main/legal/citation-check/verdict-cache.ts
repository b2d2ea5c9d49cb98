/**
 * Keeps verdicts on citations in a sealed file, so that what was checked lately isn't asked again and nobody can
 * forge a verdict.
 */
import { createHmac, timingSafeEqual } from "node:crypto";
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import { CITATION_KINDS } from "../../../shared/legal/citations/citation";
import { LONGEST_CACHED_VERDICT_AGE_MS } from "../../../shared/legal/verifier/cache-rules";
import { type CachedVerdict, VERDICTS, type VerdictCache } from "../../../shared/legal/verifier/verdict";
import { errorCode } from "../../../shared/reports";
import { reportCaught } from "../../shell/report";

/** Goes up when a check became stricter: what passed before it is looked at again. */
const CACHE_SCHEMA = 8;
const MIN_SECRET_BYTES = 16;

/** `mac` seals the verdict and its id: what anybody else wrote into the file is never served. */
type Entry = { v: CachedVerdict; mac: string };
/**
 * The schema stands outside the entries, so that a file of another schema can be dropped without
 * looking at them.
 */
type VerdictCacheFile = { schema: number; entries: Record<string, Entry> };

/**
 * Reads the file once and then answers from memory; each accepted verdict goes into the table, and
 * the whole table is written back. The secret must be the same at every opening, or the entries
 * fail their seal and are dropped.
 */
export function createFileVerdictCache(file: string, { secret }: { secret: Uint8Array }): VerdictCache {
  if (secret.byteLength < MIN_SECRET_BYTES) throw new Error("citation cache secret must be at least 16 bytes");
  // The id is sealed along with the verdict, so an entry moved under another id no longer fits.
  // The schema is sealed too: changing the number at the head of an old file does not revive its
  // entries.
  const seal = (id: string, verdict: CachedVerdict) =>
    createHmac("sha256", secret)
      .update(`${CACHE_SCHEMA}\n${id}\n${canonical(verdict)}`)
      .digest();
  const entries = load(file, seal);
  const setAll: NonNullable<VerdictCache["setAll"]> = (verdicts) => {
    // Verdicts of the wrong shape are left out silently, and if none remains the file is not
    // touched.
    const wellFormed = verdicts.filter(([, verdict]) => isVerdictShape(verdict));
    if (wellFormed.length === 0) return;
    // Memory comes before the disk: if writing fails, the verdict is still served as long as this
    // cache lives.
    for (const [id, v] of wellFormed) entries.set(id, { v, mac: seal(id, v).toString("hex") });
    const content: VerdictCacheFile = { schema: CACHE_SCHEMA, entries: Object.fromEntries(entries) };
    try {
      mkdirSync(dirname(file), { recursive: true });
      writeFileSync(file, JSON.stringify(content));
    } catch (error) {
      // The next verdict writes the whole table again.
      reportCaught("citation-cache", errorCode(error));
    }
  };

  return { get: (id) => entries.get(id)?.v, set: (id, verdict) => setAll([[id, verdict]]), setAll };
}

/**
 * Gives back the entries that are well formed, correctly sealed and young enough; a file that
 * can't be used gives an empty table, never an error.
 */
function load(file: string, seal: (id: string, verdict: CachedVerdict) => Buffer): Map<string, Entry> {
  const kept = new Map<string, Entry>();
  let content: Partial<VerdictCacheFile> | null;
  try {
    content = JSON.parse(readFileSync(file, "utf8"));
  } catch (error) {
    const code = errorCode(error);
    // A missing file is normal before the first verdict, so it isn't reported.
    if (code !== "ENOENT") reportCaught("citation-cache", code);
    return kept;
  }
  // The text "null" is valid JSON, hence the optional access. Another schema drops the whole table
  // without a report.
  if (content?.schema !== CACHE_SCHEMA || !content.entries || typeof content.entries !== "object") return kept;

  const oldest = Date.now() - LONGEST_CACHED_VERDICT_AGE_MS;
  let hasForeignEntries = false;
  for (const [id, entry] of Object.entries(content.entries) as [string, Partial<Entry> | null][]) {
    const { v, mac } = entry ?? {};
    // The shape is tested first, because the seal is computed from the verdict. An expired or
    // undated entry is dropped without counting as foreign.
    if (!isVerdictShape(v) || typeof mac !== "string" || !isEqual(mac, seal(id, v))) hasForeignEntries = true;
    else if (v.checkedAt !== undefined && v.checkedAt >= oldest) kept.set(id, { v, mac });
  }
  if (hasForeignEntries) reportCaught("citation-cache", "mac-mismatch");
  return kept;
}

function isEqual(mac: string, expected: Buffer): boolean {
  const given = Buffer.from(mac);
  const own = Buffer.from(expected.toString("hex"));
  // timingSafeEqual throws on buffers of different length, so the lengths are compared first.
  return given.length === own.length && timingSafeEqual(given, own);
}

const KINDS: ReadonlySet<unknown> = new Set([...CITATION_KINDS, "other"]);

/**
 * Guards both ways, into the table and out of the file. Occurrences are refused because they are
 * places in one particular text. A checkedAt of NaN is refused as well: JSON would store it as
 * null.
 */
function isVerdictShape(value: unknown): value is CachedVerdict {
  if (typeof value !== "object" || value === null) return false;
  const { raw, source, verdict, kind, checkedAt } = value as Partial<CachedVerdict>;
  return (
    typeof raw === "string" &&
    typeof source === "string" &&
    VERDICTS.includes(verdict as never) &&
    KINDS.has(kind) &&
    !("occurrences" in value) &&
    (checkedAt === undefined || Number.isFinite(checkedAt))
  );
}

/** The same text for the same value, however its fields are ordered. */
function canonical(value: unknown): string {
  // Array.from also visits holes and writes them as null, as JSON.stringify does, so the seal
  // still fits after the file is read back.
  if (Array.isArray(value)) return `[${Array.from(value, canonical).join(",")}]`;
  if (typeof value !== "object" || value === null) return JSON.stringify(value) ?? "null";
  // Undefined fields are left out because JSON drops them too. With b = 1 and a undefined, the
  // text is {"b":1} before saving and after loading.
  const fields = Object.entries(value)
    .filter(([, field]) => field !== undefined)
    .sort(([a], [b]) => (a < b ? -1 : 1))
    .map(([name, field]) => `${JSON.stringify(name)}:${canonical(field)}`);
  return `{${fields.join(",")}}`;
}
