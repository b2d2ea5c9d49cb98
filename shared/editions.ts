/** What differs between a law firm's application and an in-house legal department's. */
export const EDITIONS = ["firm", "in_house"] as const;

export type Edition = (typeof EDITIONS)[number];
/**
 * The same id may stand in both editions under different labels: "contract" is "Business &
 * transactional" in the one and "Contracts & vendors" in the other.
 */
export type MatterType = { id: string; label: string };

export const FIRM_MATTER_TYPES: readonly MatterType[] = [
  { id: "pi", label: "Personal injury" },
  { id: "family", label: "Family" },
  { id: "civil", label: "Civil" },
  { id: "contract", label: "Business & transactional" },
  { id: "criminal", label: "Criminal defense" },
  { id: "employment", label: "Employment & labor" },
  { id: "real_estate", label: "Real estate" },
  { id: "estate", label: "Estates & probate" },
  { id: "immigration", label: "Immigration" },
  { id: "ip", label: "Intellectual property" },
  { id: "other", label: "Other" },
];

export const IN_HOUSE_MATTER_TYPES: readonly MatterType[] = [
  { id: "contract", label: "Contracts & vendors" },
  { id: "real_estate", label: "Leases & real estate" },
  { id: "employment", label: "Employment & personnel" },
  { id: "corporate", label: "Corporate & governance" },
  { id: "compliance", label: "Compliance & regulatory" },
  { id: "privacy", label: "Privacy & data" },
  { id: "civil", label: "Disputes" },
  { id: "ip", label: "Intellectual property" },
  { id: "other", label: "Other" },
];

/**
 * Also sets the shape that the other edition must fill. The id is widened to Edition, as a profile
 * typed after this one could otherwise not be "in_house".
 */
const FIRM = {
  id: "firm" as Edition,
  name: "Firm",
  orgNoun: "Firm",
  orgNounLower: "firm",
  adminTitle: "Firm admin",
  clientNoun: "Client",
  clientsNavLabel: "Clients",
  sharedLibraryLabel: "Client library",
  playbookLabel: "Firm playbook",
  otherSideNoun: "Opposing party",
  surfaces: {
    clients: true,
    engagement: true,
    conflicts: true,
    observedMatters: true,
    billingPartner: true,
    offices: true,
    letterheadRequired: true,
    forumAlways: true,
  },
  matterTypes: FIRM_MATTER_TYPES,
  forumMatterTypes: FIRM_MATTER_TYPES.map(({ id }) => id),
};

/**
 * Taken from the firm's profile, so a field added there must be given for the legal department too
 * before the code compiles.
 */
export type EditionProfile = typeof FIRM;

/**
 * Has an entry for each edition, so a lookup by an Edition finds a profile.
 */
export const EDITION_PROFILES: Record<Edition, EditionProfile> = {
  firm: FIRM,
  in_house: {
    id: "in_house",
    name: "In-House",
    orgNoun: "Legal department",
    orgNounLower: "legal department",
    adminTitle: "Admin",
    clientNoun: "Company",
    clientsNavLabel: "Company",
    sharedLibraryLabel: "Company documents",
    playbookLabel: "Company playbook",
    otherSideNoun: "Counterparty",
    surfaces: {
      clients: false,
      engagement: false,
      conflicts: false,
      observedMatters: false,
      billingPartner: false,
      offices: false,
      letterheadRequired: false,
      forumAlways: false,
    },
    matterTypes: IN_HOUSE_MATTER_TYPES,
    forumMatterTypes: ["civil"],
  },
};

/**
 * Anything but exactly "in_house" counts as the firm's edition, also null, undefined or a misspelt
 * name. The functions below can therefore take unchecked values.
 */
export const editionOf = (raw: unknown): Edition => (raw === "in_house" ? "in_house" : "firm");
export const editionProfile = (edition: unknown): EditionProfile => EDITION_PROFILES[editionOf(edition)];
export const matterTypesFor = (edition: unknown): readonly MatterType[] => editionProfile(edition).matterTypes;

/** The edition's own word for a kind of matter; a kind that only the other edition has keeps that one's word. */
export function matterTypeLabel(edition: unknown, id: string): string {
  const isIt = (type: MatterType) => type.id === id;
  // The edition's own list comes first, for ids that both have. In-house, "civil" is "Disputes",
  // while "pi" is missing there and is found in the firm's list as "Personal injury". For a firm,
  // "privacy" is found in the last list.
  const known = matterTypesFor(edition).find(isIt) ?? FIRM_MATTER_TYPES.find(isIt) ?? IN_HOUSE_MATTER_TYPES.find(isIt);
  // An id that neither list knows is shown as it is, so the result is never undefined.
  return known?.label ?? id;
}

/**
 * A second name for the same function; a change to the one is a change to both.
 */
export const practiceLabelFor = matterTypeLabel;

/**
 * For a firm the answer is yes even without a matter type. In-house it is yes for "civil" alone,
 * and no while the type is still undefined.
 */
export function showsForum(edition: unknown, matterType?: string): boolean {
  const { surfaces, forumMatterTypes } = editionProfile(edition);
  return surfaces.forumAlways || (matterType !== undefined && forumMatterTypes.includes(matterType));
}

// For screens that do not know the edition; the firm's words win.
export const MATTER_TYPES = FIRM_MATTER_TYPES;
/**
 * Of two entries with the same id the later one stays, so the firm's list must come second:
 * "civil" gives "Civil", not "Disputes". Ids that only the in-house list has, such as "privacy",
 * are kept. Unlike matterTypeLabel, an unknown id gives undefined here.
 */
export const PRACTICE_LABEL: Readonly<Record<string, string>> = Object.fromEntries(
  [...IN_HOUSE_MATTER_TYPES, ...FIRM_MATTER_TYPES].map(({ id, label }) => [id, label]),
);
