/** The strict way to read versions: a text that is none is told apart, so that a policy never blocks by mistake. */
import { compareLists, compareTexts, sign } from "../updater/versions";

/**
 * pre is null for a release, and otherwise holds the identifiers between the dots.
 */
export type ParsedVersion = { nums: [number, number, number]; pre: string[] | null };

/**
 * Anchored at both ends, so "1.2.x" fails as a whole. Only the major number is required, and a
 * build suffix after "+" is accepted but not captured.
 */
const VERSION = /^v?(\d+)(?:\.(\d+))?(?:\.(\d+))?(?:-([A-Za-z\d.-]+))?(?:\+[A-Za-z\d.-]+)?$/;

export function parseVersion(text: string): ParsedVersion | null {
  const match = VERSION.exec(text.trim());
  if (!match) return null;
  // Missing numbers count as 0: "v1.2-beta.2+7" gives [1, 2, 0] and ["beta", "2"].
  const [, major, minor = 0, patch = 0, pre] = match;
  return { nums: [Number(major), Number(minor), Number(patch)], pre: pre?.split(".") ?? null };
}

export const isValidVersion = (text: string): boolean => parseVersion(text) !== null;

/**
 * Throws when either text is no version, so callers check with isValidVersion() first.
 */
export function compareVersions(a: string, b: string): -1 | 0 | 1 {
  const [left, right] = [requireVersion(a), requireVersion(b)];
  for (const [index, number] of left.nums.entries()) {
    const order = sign(number - (right.nums[index] ?? 0));
    if (order !== 0) return order;
  }
  // A release stands above its own pre-releases.
  if (!left.pre || !right.pre) return left.pre ? -1 : right.pre ? 1 : 0;
  return compareLists(left.pre, right.pre, compareIdentifiers);
}

function requireVersion(text: string): ParsedVersion {
  const version = parseVersion(text);
  if (!version) throw new Error(`compareVersions: bad version "${text}"`);
  return version;
}

/**
 * Numbers compare by value, which puts beta.2 before beta.10. A number stands below a word, so
 * 1.2.0-1 comes before 1.2.0-alpha.
 */
function compareIdentifiers(a: string, b: string): -1 | 0 | 1 {
  const [isNumberA, isNumberB] = [/^\d+$/.test(a), /^\d+$/.test(b)];
  if (isNumberA && isNumberB) return sign(Number(a) - Number(b));
  if (isNumberA !== isNumberB) return isNumberA ? -1 : 1;
  return compareTexts(a, b);
}
