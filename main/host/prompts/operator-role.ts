/** For whose seat the assistant works, and to whom its drafts are attributed. */
import {
  byline,
  NEUTRAL_FROM,
  NEUTRAL_FROM_IN_MATTER,
  PRIVILEGE_HEADER,
  RESEARCH_NOTES_HEADER,
  SIGNER_PLACEHOLDER,
} from "../../../shared/chats/draft-phrases";
import type { SeatPromptInputs } from "../context/prompt-context";
import { fillText } from "./fill-text";
import IN_HOUSE_IDENTITY from "./in-house-identity.txt?raw";
import OPERATOR_ROLE from "./operator-role.txt?raw";

/** Headers of an in-house document, by what it is for. */
const IN_HOUSE_LEGENDS = {
  IN_HOUSE_LEGEND_LEGAL_ADVICE:
    "PRIVILEGED & CONFIDENTIAL — ATTORNEY-CLIENT COMMUNICATION — Prepared by counsel to provide legal advice",
  IN_HOUSE_LEGEND_WORK_PRODUCT: `${PRIVILEGE_HEADER} — Prepared in anticipation of litigation`,
  IN_HOUSE_LEGEND_BUSINESS: "CONFIDENTIAL",
};

/**
 * Picks one of four seats, from edition and role, and lets the text file print the matching
 * section. The surface changes the wording of the neutral sender and the place where the client's
 * name is to be found.
 */
export function operatorRoleSection(
  { operatorRole, edition, companyName }: SeatPromptInputs,
  surface: "matter" | "desk",
): string {
  const inHouse = edition === "in_house";
  // A role that is not set counts as a lawyer; only an explicit "non_lawyer" switches the wording.
  const isLawyer = operatorRole !== "non_lawyer";
  const onMatter = surface === "matter";
  const company = companyOf(companyName);
  // Exactly one of the first four flags is true: an in-house user without a role gets
  // inHouseAttorney. "Company" is for the start of a sentence, where "the company" has to become
  // "The company"; a name that doesn't begin with "the " is unchanged.
  return fillText(OPERATOR_ROLE, {
    firmAttorney: !inHouse && isLawyer,
    firmNonLawyer: !inHouse && !isLawyer,
    inHouseAttorney: inHouse && isLawyer,
    inHouseNonLawyer: inHouse && !isLawyer,
    onMatter,
    neutralFrom: onMatter ? NEUTRAL_FROM_IN_MATTER : NEUTRAL_FROM,
    clientSource: onMatter ? "the record or the party roster" : "the request or the material the user provides",
    inHouseFrom: `Legal Department, ${company} — draft prepared by Tolvo for counsel's review`,
    company,
    Company: company.replace(/^the /, "The "),
    PRIVILEGE_HEADER,
    RESEARCH_NOTES_HEADER,
    SIGNER_PLACEHOLDER,
    ...IN_HOUSE_LEGENDS,
  });
}

export function inHouseIdentityBlock(companyName: string | undefined): string {
  const company = companyOf(companyName);
  // The byline names the legal department, not the user.
  return fillText(IN_HOUSE_IDENTITY, { company, BYLINE: byline(`Legal Department, ${company}`) });
}

/**
 * A blank name falls back to words that still read well within a sentence.
 */
export const companyOf = (companyName: string | undefined): string => companyName?.trim() || "the company";
