/** What somebody can be on a matter. */
export const PARTY_ROLES = [
  { id: "client", label: "Client" },
  { id: "opposing_party", label: "Opposing party" },
  { id: "opposing_counsel", label: "Opposing counsel" },
  { id: "co_counsel", label: "Co-counsel" },
  { id: "witness", label: "Witness" },
  { id: "expert", label: "Expert" },
  { id: "other", label: "Other" },
] as const;

export const ROLE_OPTIONS = PARTY_ROLES;

export const partyRoleLabel = (role: string): string =>
  PARTY_ROLES.find(({ id }) => id === role)?.label ?? role.replaceAll("_", " ");
