/** A court's typography as the checks of finished papers apply it, and how they tell that a paper is the court's. */
import { escapeRegExp } from "../../text/escape-regexp";
import { type CourtFormatRecord, NO_TYPOGRAPHY, ruleName } from "./record";
import {
  faceMinSizePt,
  HOUSE_SIZE_PT,
  isMonospacedFace,
  MONOSPACED_ADVANCE_EM,
  monospacedMinSizePt,
  SERIF_FACES,
} from "./typefaces";

export type CourtFontRule = {
  /** Faces in lower case. */
  allowed: { font: string; minSizePt: number }[];
  anyFace: boolean;
  minSizePt: number | null;
  maxSizePt?: number;
  /** What a certificate of compliance can't say of a paper that keeps the rule. */
  bannedInCertificate: string[];
  rule: string;
  monospacedMinSizePt?: Record<string, number>;
};

/** Faces that certificates name. */
const COMMON_FACES = [
  "times new roman",
  "arial",
  "bookman old style",
  "garamond",
  "calibri",
  "courier",
  "courier new",
  "cambria",
  "century schoolbook",
  "book antiqua",
  "georgia",
  "palatino",
  "helvetica",
  "verdana",
];
const SANS_SERIF_FACES = ["arial", "calibri", "helvetica", "verdana"];
const SMALLEST_NAMED_PT = 6;
const LARGEST_NAMED_PT = 25;

export function courtFontRule(record: CourtFormatRecord): CourtFontRule | undefined {
  const { allowed, prohibited = [] } = record.typeface;
  if (record.coverage === NO_TYPOGRAPHY || (allowed === null && record.minSizePt === null)) return undefined;

  const monospaced = new Map<string, number>();
  for (const face of MONOSPACED_ADVANCE_EM.keys()) {
    const least = monospacedMinSizePt(record, face);
    if (least !== undefined) monospaced.set(face, least);
  }
  const faces = facesOf(allowed);
  const rows = new Map(faces?.map((face) => [face, faceMinSizePt(record, face)]));
  for (const [face, least] of monospaced) {
    if (faces) rows.set(face, Math.min(least, rows.get(face) ?? least));
  }
  return {
    allowed: Array.from(rows, ([font, minSizePt]) => ({ font, minSizePt })),
    anyFace: !faces,
    minSizePt: record.minSizePt,
    ...(record.maxSizePt && { maxSizePt: record.maxSizePt }),
    bannedInCertificate: [
      ...sizesBetween(SMALLEST_NAMED_PT, record.minSizePt ?? HOUSE_SIZE_PT),
      ...(record.maxSizePt ? sizesBetween(record.maxSizePt + 1, LARGEST_NAMED_PT) : []),
      ...prohibited.map((face) => face.toLowerCase()),
      ...excludedFaces(allowed, monospaced),
    ],
    rule: ruleName(record, record.court),
    ...(monospaced.size > 0 && { monospacedMinSizePt: Object.fromEntries(monospaced) }),
  };
}

/** The faces among which the court leaves the choice; nothing when it takes any. */
function facesOf(allowed: CourtFormatRecord["typeface"]["allowed"]): string[] | undefined {
  if (Array.isArray(allowed)) return allowed.map((face) => face.toLowerCase());
  return allowed === "any-serif" ? [...SERIF_FACES] : undefined;
}

function excludedFaces(allowed: CourtFormatRecord["typeface"]["allowed"], monospaced: Map<string, number>): string[] {
  if (Array.isArray(allowed)) {
    const listed = facesOf(allowed);
    return COMMON_FACES.filter((face) => !listed?.includes(face) && !monospaced.has(face));
  }
  if (allowed !== "any-serif") return [];
  return monospaced.size > 0 ? SANS_SERIF_FACES : [...SANS_SERIF_FACES, ...COMMON_FACES.filter(isMonospacedFace)];
}

export function sizesBetween(fromPt: number, endPt: number): string[] {
  const sizes: string[] = [];
  for (let size = fromPt; size < endPt; size++) sizes.push(`${size}-point`, `${size} point`);
  return sizes;
}

/** A rule of nationwide or statewide reach, which names no court: "Fed. R. App. P. 32", "Fla. R. App. P. 9.045". */
const NATIONWIDE_RULE_RE = /^(?:Fed\.|[A-Z][a-z]{1,4}\.)\s+R\./;
const MIN_STEM_CHARS = 6;

/** The source of a pattern, for use without regard to case, that finds a court's own papers. */
export function courtTriggerSource({ court, rules }: CourtFormatRecord): string {
  const district = /\bfor the ((?:\S+ )?district of .+)$/i.exec(court)?.[1];
  const citations = rules.flatMap(({ display }) => {
    if (NATIONWIDE_RULE_RE.test(display)) return [];
    const stem = display.replace(/\s[\w.()-]+$/, "").trim();
    return stem !== display && stem.length >= MIN_STEM_CHARS ? stem : display;
  });
  return [...new Set([court, ...(district ? [district] : []), ...citations].map(reEscape))].join("|");
}

function reEscape(text: string): string {
  return text.split(/\s+/).map(escapeRegExp).join("\\s+");
}
