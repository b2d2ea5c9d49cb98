/** What taking somebody off a matter means, above all for later conflict checks. */
import { isSlip } from "../../../shared/put-by-slip";
import type { PartyOnMatter } from "./people-by-side";

/** `isChecked`: the firm checks for conflicts of interest, and is more than an observer of this matter. */
export function removalText(place: PartyOnMatter, isChecked: boolean): string[] {
  const { name } = place.party;
  const stays = "They stay in the firm's directory, and on any other matter they're on.";
  const found = isChecked ? FOUND_AS[place.role] : undefined;
  if (found && !isSlip(place)) return [`${name} comes off this matter. ${stays}`, found];
  return [
    `${name} comes off this matter and stops appearing in its conflict scan. ${stays}`,
    ...(found
      ? [
          "They got this role less than a day ago, so this counts as undoing a slip, and later conflict checks won't find them in it. If they truly belong on this matter, leave them.",
        ]
      : []),
  ];
}

const AGAINST = "Later conflict checks still find that the firm was against them here.";
const FOUND_AS: Partial<Record<PartyOnMatter["role"], string>> = {
  client: "Later conflict checks still find them as a client of the firm.",
  opposing_party: AGAINST,
  opposing_counsel: AGAINST,
};
