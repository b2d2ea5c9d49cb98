/** The system prompt of a chat that belongs to no matter: the Desk, or the interview that sets a person up. */
import type { ToolRegistry } from "../../agent/tool-registry";
import type { PromptContext } from "../context/prompt-context";
import { fillText } from "./fill-text";
import { type LetterheadFile, letterheadFileBlock } from "./letterhead";
import { inHouseIdentityBlock, operatorRoleSection } from "./operator-role";
import { orgProfileBlock } from "./organization";
import { firmContextSection, officeAddressNote, profileCard } from "./people";
import PERSONAL_CONTEXT from "./personal-context.txt?raw";
import PERSONAL_DESK from "./personal-desk.txt?raw";
import PERSONAL_SETUP from "./personal-setup.txt?raw";
import { PERSONAL_NARRATION, PERSONALITY } from "./personality";
import { signatureBlock } from "./signer-details";
import { untrustedContentSection } from "./untrusted-content";

/**
 * What the prompt needs beyond the shared context. The signature block gets this whole object as
 * its letterhead, so the firm's address and phone fields must stay at the top level.
 */
export type PersonalPromptOptions = PromptContext & {
  /**
   * "setup" leaves out the signature block, letterhead file, office address note and operator
   * role, and gets the firm context instead.
   */
  mode: "setup" | "desk";
  registry: ToolRegistry;
  skillListing: string;
  letterheadFile?: LetterheadFile;
  /** The local calendar date, as YYYY-MM-DD. */
  today: string;
};

export function buildPersonalSystemPrompt(options: PersonalPromptOptions): string {
  const { userContact, firmContext, letterheadFile, companyName, registry } = options;
  // Any other edition, or none at all, reads as a law firm.
  const inHouse = options.edition === "in_house";
  const isDesk = options.mode === "desk";
  // Blocks come as functions, so in setup mode they are not even built: the slot just gets
  // undefined.
  const onDesk = (block: () => string | undefined) => (isDesk ? block() : undefined);
  // The mode picks the opening template, and both templates take the same values. A company name
  // that is missing or only spaces becomes "a company", so the sentence around it still reads.
  const opening = fillText(isDesk ? PERSONAL_DESK : PERSONAL_SETUP, {
    inHouse,
    aCompany: companyName?.trim() || "a company",
    PERSONALITY,
    NARRATION: PERSONAL_NARRATION,
  });
  // One template serves both modes, with isDesk and the undefined slots making the difference. No
  // court state goes to signatureBlock, because a chat without a matter has no court, and
  // personalLetters is on, which adds the line about the user's own letters.
  const context = fillText(PERSONAL_CONTEXT, {
    inHouse,
    isDesk,
    inHouseIdentity: onDesk(() => (inHouse ? inHouseIdentityBlock(companyName) : undefined)),
    orgProfile: orgProfileBlock(options.orgProfile),
    letterhead: onDesk(() =>
      signatureBlock({
        letterhead: options,
        operatorRole: options.operatorRole,
        userContact,
        letterheadFile,
        inHouse,
        personalLetters: true,
      }),
    ),
    letterheadFile: onDesk(() => letterheadFile && letterheadFileBlock(letterheadFile)),
    officeAddressNote: onDesk(() => officeAddressNote(firmContext, inHouse)),
    operatorRole: onDesk(() => operatorRoleSection(options, "desk")),
    profileCard: profileCard(userContact),
    firmContext: isDesk ? undefined : firmContextSection(firmContext),
    personalPlaybook: options.personalPlaybook?.trim(),
    firmPlaybook: options.firmPlaybook?.trim(),
    today: options.today,
    untrustedContent: untrustedContentSection(registry),
    tools: registry.getPrompts(),
    skills: options.skillListing,
  });
  // The opening comes first and a blank line parts it from the context.
  return `${opening}\n\n${context}`;
}
