/** The practice areas and time zones that a firm can choose from. */
export const PRACTICE_AREAS = [
  { id: "litigation", label: "Litigation" },
  { id: "personal_injury", label: "Personal injury" },
  { id: "transactional", label: "Business & transactional" },
  { id: "criminal_defense", label: "Criminal defense" },
  { id: "probate", label: "Probate & estate" },
  { id: "family", label: "Family" },
  { id: "employment", label: "Employment" },
  { id: "real_estate", label: "Real estate" },
  { id: "immigration", label: "Immigration" },
  { id: "bankruptcy", label: "Bankruptcy" },
  { id: "other", label: "Other" },
] as const;

/** Names that firms stored before, and today's. */
export const LEGACY_PRACTICE_AREA_IDS: Partial<Record<string, string>> = {
  family_law: "family",
  commercial_litigation: "litigation",
  contract: "transactional",
  estate_planning: "probate",
};

/**
 * The ids are IANA time zone names. Phoenix has its own entry beside Denver because most of
 * Arizona keeps standard time all year, so the two differ in summer.
 */
export const TIME_ZONES = [
  { id: "America/New_York", label: "Eastern (New York)" },
  { id: "America/Chicago", label: "Central (Chicago)" },
  { id: "America/Denver", label: "Mountain (Denver)" },
  { id: "America/Phoenix", label: "Mountain, no DST (Phoenix)" },
  { id: "America/Los_Angeles", label: "Pacific (Los Angeles)" },
  { id: "America/Anchorage", label: "Alaska (Anchorage)" },
  { id: "Pacific/Honolulu", label: "Hawaii (Honolulu)" },
] as const;

/**
 * Must stay equal to an id in TIME_ZONES: both are plain literals, so dropping New York from that
 * list would leave a default that it no longer offers, without a type error here.
 */
export const DEFAULT_TIME_ZONE = "America/New_York";

/**
 * Unknown ids pass through unchanged, and the Set drops repeats that arise from the mapping while
 * keeping the order of first appearance. A missing list gives an empty one.
 */
export const normalizePracticeAreas = (ids: readonly string[] = []): string[] => [
  ...new Set(ids.map((id) => LEGACY_PRACTICE_AREA_IDS[id] ?? id)),
];

/** The same texts the same number of times, in any order. */
export const haveSameEntries = (a: readonly string[], b: readonly string[]): boolean =>
  JSON.stringify(a.toSorted()) === JSON.stringify(b.toSorted());
