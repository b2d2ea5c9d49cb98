/** How two matters can be related: by the same incident, as an appeal, consolidated, or by other litigation. */

export const LINK_TYPES = [
  { id: "same_incident", label: "Same incident" },
  { id: "related_litigation", label: "Related litigation" },
  { id: "appeal_of", label: "Appeal of" },
  { id: "consolidated_with", label: "Consolidated with" },
] as const;

export type LinkType = (typeof LINK_TYPES)[number]["id"];

export const typeLabel = (type: string): string =>
  LINK_TYPES.find(({ id }) => id === type)?.label ?? type.replaceAll("_", " ");
