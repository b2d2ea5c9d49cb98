/** Which roles run a matter or a firm, and which people make Tolvo. */

/** Whoever has none of these places on a matter's team can neither give nor take them. */
export const runsMatter = (role: string | undefined): boolean => role === "lead_attorney" || role === "second_chair";

export const runsFirm = (role: string | null | undefined): boolean => role === "owner" || role === "admin";

/** Whether somebody is one of the people who make Tolvo, and not of a firm that works with it. */
export const isStaff = (user: { role?: string } | null | undefined): boolean =>
  user?.role === "staff" || user?.role === "admin";
