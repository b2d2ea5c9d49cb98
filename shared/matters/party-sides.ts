/** On which side of a matter its people stand: the firm's own, the other, or neither, as witnesses do. */

export const OUR_SIDE = ["client", "co_counsel"] as const;
export const OTHER_SIDE = ["opposing_party", "opposing_counsel"] as const;

type Side = "ours" | "opposing" | "neutral";

const SIDES: ReadonlyMap<string, Side> = new Map([
  ...OUR_SIDE.map((role) => [role, "ours"] as const),
  ...OTHER_SIDE.map((role) => [role, "opposing"] as const),
]);

export const sideOf = (role: string): Side => SIDES.get(role) ?? "neutral";
