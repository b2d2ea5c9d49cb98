/** Turns any name into a file name that Windows, Mac and Linux take, and numbers those that would be the same. */

/** Names of devices, and a dot at the beginning: it hides a file on most disks, and leaves it out of lists and exports. */
const NO_PLAIN_NAME = /^(?:\.|(?:con|prn|aux|nul|com[1-9]|lpt[1-9])\s*(?:\.|$))/i;
/** Disks take 255 bytes. The rest is room for a number, and for the endings of a text and of a download. */
const MAX_SEGMENT_BYTES = 240;
const MAX_EXTENSION_CHARS = 10;

/** One path segment that every file system accepts and that cannot climb. */
export function sanitizePathSegment(segment: string): string {
  const clean = segment
    .replace(/[<>:"|?*\\/\u0000-\u001f]/g, "_")
    .trim()
    .replace(/[. ]+$/, "");
  if (clean === "") return "_";
  return shortenSegment(NO_PLAIN_NAME.test(clean) ? `_${clean}` : clean);
}

/** Keeps the extension. A page of a web site, or a file named in another script, may bring a name that no disk takes. */
export function shortenSegment(segment: string): string {
  if (segment.length * 3 <= MAX_SEGMENT_BYTES) return segment;
  const bytes = new TextEncoder().encode(segment);
  if (bytes.length <= MAX_SEGMENT_BYTES) return segment;
  const dot = segment.lastIndexOf(".");
  const extension = dot > 0 && segment.length - dot <= MAX_EXTENSION_CHARS ? segment.slice(dot) : "";
  const room = MAX_SEGMENT_BYTES - new TextEncoder().encode(extension).length;
  // As if more were to come: so half a character at the end is left out.
  const stem = new TextDecoder().decode(bytes.subarray(0, room), { stream: true });
  return extension ? stem.replace(/[. ]+$/, "") + extension : cutEnd(stem);
}

/** What is left of a cut name has no ending that the whole one hadn't: "….exe, signed" must not become a program. */
export const cutEnd = (start: string): string => start.replace(/[. ]+$/, "").replace(/\.(?=[\w-]{1,20}$)/, "_");

export function sanitizeRelPath(path: string): string {
  return path
    .split(/[\\/]+/)
    .filter(Boolean)
    .map(sanitizePathSegment)
    .join("/");
}

/** A relative path from outside, safe to become a path on somebody's computer: no empty, "." or ".." parts. */
export function cleanRelPath(path: string): string {
  return path
    .split(/[\\/]+/)
    .map((part) => part.replace(/[\u0000-\u001f\u007f]/g, "").trim())
    .filter((part) => part !== "" && part !== "." && part !== "..")
    .join("/");
}

/**
 * Names are compared without letter case and Unicode composition, as file systems may do. A Mac takes a long "ſ" for an
 * "s", and "ß" for "ss": only their capitals are the same.
 */
export function foldSegment(segment: string): string {
  return segment.normalize("NFC").toLowerCase().toUpperCase().toLowerCase();
}

/** The same for all paths that are one file on a Mac or on Windows, whatever their letters, dots and blanks at the end. */
export const diskKey = (path: string): string => foldSegment(sanitizeRelPath(path));

/**
 * Hands out each name once. Names are told apart without letter case, because some disks do not
 * know it, and a numbered name is never one that an earlier document already has.
 */
export function createNameTaker() {
  const taken = new Set<string>();
  /** Where to go on counting: ten thousand e-mails may each bring an "image001.png". */
  const nextCounts = new Map<string, number>();
  return (name: string, suffixPlace: (name: string) => number): string => {
    const folded = foldSegment(name);
    if (!taken.has(folded)) {
      taken.add(folded);
      return name;
    }
    const place = suffixPlace(name);
    for (let count = nextCounts.get(folded) ?? 2; ; count++) {
      const free = `${name.slice(0, place)} (${count})${name.slice(place)}`;
      if (taken.has(foldSegment(free))) continue;
      taken.add(foldSegment(free));
      nextCounts.set(folded, count + 1);
      return free;
    }
  };
}

export function extensionStart(path: string): number {
  const dot = path.lastIndexOf(".");
  return dot > path.lastIndexOf("/") ? dot : path.length;
}
