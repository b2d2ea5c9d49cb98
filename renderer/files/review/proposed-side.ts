/**
 * On which side of the matter somebody from its papers is proposed. Where the papers don't say, nobody is: a wrong side
 * would make the next conflict check wrong.
 */
import type { PartyRole } from "../../people/party-roles";
import { nameKey } from "./review-rules";

type Found = { name: string; role?: string };
type Known = { name: string; role: PartyRole };

const SAID: Readonly<Record<string, PartyRole>> = {
  witness: "witness",
  expert: "expert",
  "expert witness": "expert",
  "opposing counsel": "opposing_counsel",
  insurer: "other",
  judge: "other",
};

export function proposedSide(found: Found, cast: readonly Found[], people: readonly Known[]): PartyRole | undefined {
  const said = SAID[found.role?.toLowerCase() ?? ""];
  const represented = COUNSEL_FOR.exec(found.role ?? "")?.[1];
  const side = sideInCaption({ role: represented ?? found.role });
  if (said || !side) return said;
  // Whoever stands across from the client in the caption, or beside a known opponent, is against the client.
  const roles = new Map(people.map(({ name, role }) => [nameKey(name), role]));
  const isAgainst = cast.some((other) => {
    const [role, otherSide] = [roles.get(nameKey(other.name)), sideInCaption(other)];
    return (
      otherSide && ((role === "client" && otherSide !== side) || (role === "opposing_party" && otherSide === side))
    );
  });
  if (!isAgainst) return undefined;
  return represented ? "opposing_counsel" : "opposing_party";
}

const COUNSEL_FOR = /^(?:counsel|attorneys?) for (?:the )?(.+)$/i;

function sideInCaption({ role = "" }: Pick<Found, "role">): "first" | "second" | undefined {
  if (/^(?:plaintiff|petitioner|claimant)s?$/i.test(role)) return "first";
  return /^(?:defendant|respondent)s?$/i.test(role) ? "second" : undefined;
}
