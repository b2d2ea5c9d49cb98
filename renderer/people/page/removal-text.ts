/** What taking somebody off a matter means, above all for later conflict checks. */
import type { Say } from "../../../shared/edition-words";
import { isSlip } from "../../../shared/matters/put-by-slip";
import type { PartyOnMatter } from "./people-by-side";

/** A legal department checks for no conflicts of interest; a firm finds nobody whose matter it only observes. */
export function removalText(
  place: PartyOnMatter,
  { say, hasChecks, isObserver }: { say: Say; hasChecks: boolean; isObserver: boolean },
): string[] {
  const { name } = place.party;
  const stays = say("They stay in the firm's directory, and on any other matter they're on.");
  if (!hasChecks) return [`${name} comes off this matter. ${stays}`];
  const found = isObserver ? undefined : FOUND_AS[place.role];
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
