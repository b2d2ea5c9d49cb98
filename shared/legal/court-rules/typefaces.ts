/** The house typeface and size, and the smallest size that a court allows for each typeface. */
import type { CourtFormatRecord, FaceMinimum } from "./record";

export const HOUSE_FONT = "Times New Roman";
export const HOUSE_SIZE_PT = 12;

export const SERIF_FACES: ReadonlySet<string> = new Set([
  "times new roman",
  "century schoolbook",
  "book antiqua",
  "georgia",
  "palatino",
  "palatino linotype",
  "cambria",
  "bookman old style",
  "garamond",
  "calisto mt",
]);

/** How far each character advances, in ems. */
export const MONOSPACED_ADVANCE_EM: ReadonlyMap<string, number> = new Map([
  ["courier", 0.6],
  ["courier new", 0.6],
  ["lucida console", 0.602],
  ["andale mono", 0.6],
  ["monaco", 0.6],
  ["menlo", 0.602],
  ["consolas", 0.55],
]);

type FaceRules = Pick<CourtFormatRecord, "typeface" | "minSizePt">;

export function isMonospacedFace(face: string): boolean {
  return MONOSPACED_ADVANCE_EM.has(face.toLowerCase());
}

/** The row of the record for this face, or else for its kind. */
function faceEntry({ typeface }: FaceRules, face: string): FaceMinimum | undefined {
  const kind = isMonospacedFace(face) ? "monospaced" : "proportional";
  return rowFor(face.toLowerCase()) ?? rowFor(kind);

  function rowFor(name: string) {
    return typeface.faceMinimums?.find((row) => row.face.toLowerCase() === name);
  }
}

export function faceMinSizePt(record: FaceRules, face: string): number {
  return Math.max(record.minSizePt ?? HOUSE_SIZE_PT, faceEntry(record, face)?.minSizePt ?? 0);
}

/** Zero when the court allows the face at any size; nothing when it doesn't allow it. */
export function monospacedMinSizePt(record: FaceRules, face: string): number | undefined {
  const advance = MONOSPACED_ADVANCE_EM.get(face.toLowerCase());
  if (advance === undefined) return undefined;
  const { monospaced } = record.typeface;
  const entry = faceEntry(record, face);
  if (!entry && !monospaced?.allowed) return undefined;
  const stated = entry?.minSizePt ?? monospaced?.minSizePt;
  if (stated !== undefined) return stated;
  const maxPerInch = entry?.maxCharsPerInch ?? monospaced?.maxCharsPerInch ?? 0;
  return maxPerInch > 0 ? Math.ceil((72 / (advance * maxPerInch)) * 100) / 100 : 0;
}
