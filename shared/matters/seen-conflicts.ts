/** What goes with the reason that somebody gave for possible conflicts: whom they were shown. It settles nobody else. */
export const seenIn = <PartyId extends string, Role extends string>(
  hits: readonly { matchedPartyId: PartyId; matchedRole: Role }[],
): { partyId: PartyId; role: Role }[] => [
  ...new Map(
    hits.map(({ matchedPartyId: partyId, matchedRole: role }) => [`${partyId} ${role}`, { partyId, role }]),
  ).values(),
];
