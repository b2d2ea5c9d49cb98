/** Finds whom to put on a matter: people of the client's other matters first, then the firm's whole directory. */
import type { Say } from "../../../shared/edition-words";
import { plainLetters } from "../../../shared/text/plain-letters";
import { formatPhone } from "../../kit";
import { isNamed, type PartyRecord } from "../directory";
import { ROLE_WORD } from "../party-roles";

const LISTED_WITHOUT_SEARCH = 50;

export type RecentParty = {
  partyId: PartyRecord["_id"];
  name: string;
  role: string;
  matterName: string;
  designation?: string;
};

export function findForMatter(typed: string, directory: readonly PartyRecord[], recent: readonly RecentParty[]) {
  const text = plainLetters(typed.trim());
  const ofClient = recent.filter(({ name }) => plainLetters(name).includes(text));
  // Holds those listed above, not everyone in recent: somebody whose alias or phone matches, but
  // not the name, must still turn up in the firm's list.
  const shown = new Set(ofClient.map(({ partyId }) => partyId));
  // The cut comes before those already shown are taken out, so with nothing typed fewer than 50
  // may remain: three of them among the first 50 leave 47.
  const found = text ? directory.filter((party) => isFound(party, text)) : directory.slice(0, LISTED_WITHOUT_SEARCH);
  return { ofClient, ofFirm: found.filter((party) => !shown.has(party._id)) };
}

function isFound(party: PartyRecord, text: string): boolean {
  // A text without digits must not reach the phone test, since every number contains the empty
  // string. "555-01" becomes "55501", which is found in "12025550133".
  const digits = text.replace(/\D/g, "");
  return (
    isNamed(party, text) ||
    plainLetters(party.email ?? "").includes(text) ||
    (digits !== "" && party.phones.some(({ number }) => number.replace(/\D/g, "").includes(digits)))
  );
}

export const contactLine = ({ email, phones }: Pick<PartyRecord, "email" | "phones">): string =>
  [email, phones[0] && formatPhone(phones[0].number)].filter(Boolean).join(" · ") || "No contact on file";

export const recentLine = ({ role, matterName, designation }: RecentParty, say: Say): string =>
  [`${say(ROLE_WORD[role] ?? role.replaceAll("_", " "))} on ${matterName}`, designation].filter(Boolean).join(" · ");
