/** What letters and court papers say of the person who signs them. */
import { SIGNER_PLACEHOLDER } from "../../../shared/chats/draft-phrases";
import type { FirmLetterhead, SeatPromptInputs, UserContact } from "../context/prompt-context";
import { barAdmissionPrompt } from "./bar-number-for-court";
import type { LetterheadFile } from "./letterhead";

/** Else a court paper would be signed by nobody yet, and all the same with a paralegal's title and e-mail address. */
const NO_SIGNER = `WHO SIGNS: an attorney, never this user as counsel. Where a court paper copies no signature block that the firm has filed, its own keeps ${SIGNER_PLACEHOLDER} and [BAR NUMBER], without the user's title, phone or e-mail. Say in your reply that the attorney who signs fills them in.`;

/**
 * Builds the section from what is on file. The role decides the most: a non-lawyer's own details
 * and bar numbers stay out, and NO_SIGNER takes the place of the bar guidance.
 */
export function signatureBlock({
  letterhead,
  operatorRole,
  userContact,
  letterheadFile,
  courtBarState,
  personalLetters,
  inHouse,
}: {
  letterhead: FirmLetterhead;
  operatorRole: SeatPromptInputs["operatorRole"];
  userContact: UserContact | undefined;
  letterheadFile: LetterheadFile | undefined;
  /**
   * Left out for the desk, where no court is known. The bar guidance then speaks without a
   * particular state.
   */
  courtBarState?: string;
  /** Whether the user may also write letters of their own. */
  personalLetters: boolean;
  inHouse: boolean;
}): string {
  // Only an explicit "non_lawyer" counts; a role that is not set is treated as a lawyer.
  const isLawyer = operatorRole !== "non_lawyer";
  // Stays undefined for a non-lawyer, which below removes the admissions line and brings in
  // NO_SIGNER.
  const bar = isLawyer ? barAdmissionPrompt(letterhead.barAdmissions, courtBarState) : undefined;
  // The rows appear in the prompt in this order. These belong to the firm, so they are given
  // whoever the user is.
  const details: [label: string, value: string | undefined][] = [
    [inHouse ? "Company (letters go out from its Legal Department)" : "Firm", letterhead.firmName],
    ["Office address", letterhead.officeAddress],
    ["Office phone", letterhead.officePhone],
    ["Fax", letterhead.officeFax],
    ["Service e-mail (the signature block of court papers)", letterhead.serviceEmail],
  ];
  if (isLawyer) {
    details.push(
      ["Signer", fullName(userContact)],
      ["Title", userContact?.title],
      ["Phone", phoneOf(userContact)],
      ["Email", userContact?.email],
      ["Website", userContact?.website],
    );
  }
  // A detail that is missing or only spaces gets no row, so the model never sees a label without a
  // value.
  const rows = details.flatMap(([label, value]) => (value?.trim() ? [`- ${label}: ${value}`] : []));
  // The parts are joined by single line breaks, and the empty string near the end makes the blank
  // line before the guidance on signing.
  return [
    "## LETTERHEAD & SIGNATURE BLOCK",
    letterheadFile
      ? "The firm's letterhead template carries the identity at the top of the page. These details are for the signature block at the close, so that the draft can be signed as delivered."
      : "Use these details for letters, letterhead at the top and the full signature block at the close, so that the draft can be signed as delivered. Memos carry the neutral attribution of the OPERATOR ROLE section, never a signature block.",
    ...(rows.length > 0 ? rows : ["- (nothing on file — ask for the letterhead details the first time they matter)"]),
    ...(bar ? [bar.line] : []),
    ...(personalLetters ? [personalLetterLine(userContact)] : []),
    "",
    bar?.guidance ?? NO_SIGNER,
  ].join("\n");
}

/**
 * With no address on file the sentence says so and tells the model to ask, so that it does not
 * fall back on the office address.
 */
const personalLetterLine = (userContact: UserContact | undefined) =>
  `For a personal letter, when the user says so or the subject clearly is one, drop the firm's letterhead and use the user's own mailing address from the profile card${userContact?.address?.trim() ? "" : " (none on file — ask)"}.`;

/**
 * First and last name win over the single name field, and one of them is enough. The fallback
 * applies only when both are missing or empty.
 */
export function fullName(contact: UserContact | undefined): string | undefined {
  return [contact?.firstName, contact?.lastName].filter(Boolean).join(" ") || contact?.name;
}

/**
 * "555 0100" with extension "12" gives "555 0100 ext. 12". An extension without a phone is
 * dropped, as nobody could dial it.
 */
export function phoneOf(contact: UserContact | undefined): string | undefined {
  const { phone, extension } = contact ?? {};
  return phone && extension ? `${phone} ext. ${extension}` : phone;
}
