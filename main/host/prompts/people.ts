/** The people of a prompt: the user's own card, and the parties of the matter. */
import type { FirmLetterhead, PromptParty, UserContact } from "../context/prompt-context";
import { fullName, phoneOf } from "./signer-details";

const FIRM_ROLE_LABEL: Partial<Record<string, string>> = {
  client: "OUR CLIENT",
  opposing_party: "opposing party",
  opposing_counsel: "opposing counsel",
  co_counsel: "co-counsel",
  witness: "witness",
  expert: "expert",
  other: "party",
};

/**
 * The spread comes first so that the entries after it replace the firm's wording; witness, expert
 * and other keep theirs.
 */
const IN_HOUSE_ROLE_LABEL: Partial<Record<string, string>> = {
  ...FIRM_ROLE_LABEL,
  client: "THE COMPANY (our client)",
  opposing_party: "counterparty",
  opposing_counsel: "counterparty's counsel",
  co_counsel: "outside counsel",
};

export function partyLines(parties: readonly PromptParty[], inHouse: boolean): string {
  const labels = inHouse ? IN_HOUSE_ROLE_LABEL : FIRM_ROLE_LABEL;
  return parties
    .map(({ name, role, designation }) => {
      // Blank designations are left out, so no empty brackets follow the role.
      const title = designation?.trim() ? ` (${designation})` : "";
      // A role without a label prints as it is stored, which keeps the party in the list.
      return `- ${name} — ${labels[role] ?? role}${title}`;
    })
    .join("\n");
}

/** The user's card; nothing when it could not be read, which is not the same as an empty one. */
export function profileCard(contact: UserContact | undefined): string {
  if (!contact) return "";
  const details: [label: string, value: string | undefined][] = [
    ["Name", fullName(contact)],
    ["Name as displayed (on their work, when they ask for it)", contact.displayName],
    ["Goes by", contact.preferredName],
    ["Email", contact.email],
    ["Title / role", contact.title],
    ["Direct phone", phoneOf(contact)],
    ["Mailing address (personal override)", contact.address],
    ["Website", contact.website],
  ];
  // Trimming serves the test alone; the value itself is printed as it was entered.
  const lines = details.flatMap(([label, value]) => (value?.trim() ? [`- ${label}: ${value}`] : []));
  // Reached with a card that was read but holds nothing, so the assistant learns that the details
  // are really missing.
  return lines.join("\n") || "- (card is empty — nothing on file yet)";
}

export function firmContextSection(firm: FirmLetterhead["firmContext"]): string {
  // Without firm context, whether an address is on file is unknown, so nothing is claimed either
  // way.
  if (!firm) return "";
  return `## FIRM CONTEXT (for the setup interview)
- Firm office address on file: ${firm.hasOfficeAddress ? "yes" : "NO"}
- You (this user) can set the firm office address: ${firm.userIsFirmAdmin ? "yes (owner/admin)" : "no"}`;
}

export function officeAddressNote(firm: FirmLetterhead["firmContext"], inHouse: boolean): string {
  // The note is for one case: the firm's context is known and has no address. Otherwise the empty
  // string keeps it out of the prompt.
  if (!firm || firm.hasOfficeAddress) return "";
  if (inHouse)
    return "(No company address is on file. Its main address is kept under Company in the sidebar; letters go out without it meanwhile.)";
  // Only an admin is offered to have the address saved; other users are told who sets it.
  return firm.userIsFirmAdmin
    ? "(No firm office address is on file. When the user provides it, you may offer to save it through the contact-card tools.)"
    : "(No firm office address is on file. An admin sets it; letters go out without it meanwhile.)";
}
