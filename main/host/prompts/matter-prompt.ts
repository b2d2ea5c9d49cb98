/** The system prompt of a matter: the standing rules, then what is known of this firm, this user and this case. */
import {
  AUTHORITY_NEEDED,
  byline,
  EVIDENCE_MARK,
  INSTRUMENT_DRAFT_LINE,
  INSTRUMENT_NOTES_SUFFIX,
  NEXT_STEPS,
  NOT_USABLE_MARK,
  RECORD_CITE,
  RESEARCH_TAG,
  TRANSCRIPT_CITE,
} from "../../../shared/chats/draft-phrases";
import { CASE_CITE_INDEX_GAP_FROM_YEAR } from "../../../shared/legal/citations/court-and-year";
import { TOLVO_BUILD_DIR } from "../../../shared/workspace-paths";
import type { ToolRegistry } from "../../agent/tool-registry";
import { LAW_TOOL_NAMES } from "../../tools/known-tools";
import type { ClausePosition, ClientBrief, PartyBrief, PromptContext } from "../context/prompt-context";
import { filingFormPromptBlock } from "./filing-form";
import { fillText, oneLine } from "./fill-text";
import { type LetterheadFile, letterheadFileBlock } from "./letterhead";
import MATTER_CONTEXT from "./matter-context.txt?raw";
import MATTER_RULES from "./matter-rules.txt?raw";
import { companyOf, inHouseIdentityBlock, operatorRoleSection } from "./operator-role";
import { orgProfileBlock } from "./organization";
import { firmContextSection, officeAddressNote, partyLines, profileCard } from "./people";
import { PERSONALITY, STACK_NARRATION_BAN } from "./personality";
import { renderRuleRenumberings } from "./rule-renumberings";
import { signatureBlock } from "./signer-details";
import { untrustedContentSection } from "./untrusted-content";
import { clientBriefBlock, partyBriefsBlock, websiteBriefPath } from "./websites";

/**
 * Positions past this count are dropped without notice in the prompt, so the order in which they
 * arrive decides which ones the assistant sees.
 */
const MAX_CLAUSE_POSITIONS = 60;

export type MatterPromptOptions = PromptContext & {
  matterName: string;
  registry: ToolRegistry;
  skillListing: string;
  /**
   * An optional text that is missing counts as blank when the prompt is filled, which drops the
   * section that depends on it.
   */
  corpusOverview?: string;
  hasClientLibrary: boolean;
  clientBrief?: ClientBrief;
  partyBriefs: readonly PartyBrief[];
  letterheadFile?: LetterheadFile;
  /**
   * Passed on as it comes, without trimming, unlike the playbooks and the standing note.
   */
  memoryContext?: string;
  /** The local calendar date, as YYYY-MM-DD. */
  today: string;
};

/**
 * Each part is filled from its own text file with its own set of values, so a name used in one
 * file is not thereby known to the other.
 */
export const buildMatterSystemPrompt = (options: MatterPromptOptions): string =>
  `${rulesPart(options)}\n\n${contextPart(options)}`;

function rulesPart(options: MatterPromptOptions): string {
  const { registry, orgProfile, clientBrief, companyName } = options;
  // Any edition other than "in_house" is treated as a law firm.
  const inHouse = options.edition === "in_house";
  // fillText throws for a name that is not among these keys, so a new placeholder in the rules
  // needs an entry here even if its value may be undefined. A flag opens its section when true and
  // counts as blank when false; each law tool gets such a flag under its own name, telling whether
  // the registry has it. The observer flag is held false in-house, whatever the user's role.
  return fillText(MATTER_RULES, {
    ...Object.fromEntries(LAW_TOOL_NAMES.map((name) => [name, registry.has(name)])),
    inHouse,
    company: companyOf(companyName),
    matterName: options.matterName,
    hasClientLibrary: options.hasClientLibrary,
    inHouseIdentity: inHouse ? inHouseIdentityBlock(companyName) : "",
    orgProfile: orgProfileBlock(orgProfile, orgProfile?.brief && websiteBriefPath(orgProfile.name)),
    clientBrief: clientBrief && clientBriefBlock(clientBrief),
    partyBriefs: partyBriefsBlock(options.partyBriefs),
    isObserver: options.firmRole === "observer" && !inHouse,
    observedFor: observedForWords(options.observedFor),
    ruleRenumberings: renderRuleRenumberings(),
    untrustedContent: untrustedContentSection(registry),
    CASE_INDEX_GAP_YEAR: String(CASE_CITE_INDEX_GAP_FROM_YEAR),
    BYLINE: byline("<firm>"),
    PERSONALITY,
    STACK_NARRATION_BAN,
    AUTHORITY_NEEDED,
    NEXT_STEPS,
    TOLVO_BUILD_DIR,
    RECORD_CITE,
    TRANSCRIPT_CITE,
    RESEARCH_TAG,
    EVIDENCE_MARK,
    NOT_USABLE_MARK,
    INSTRUMENT_DRAFT_LINE,
    INSTRUMENT_NOTES_SUFFIX,
  });
}

function contextPart(options: MatterPromptOptions): string {
  // The remaining options are read straight from the object, which is also handed over whole as
  // the letterhead of the signature block.
  const { userContact, firmContext, letterheadFile, parties, forum, filingForm } = options;
  const inHouse = options.edition === "in_house";
  // As with the rules, a key must be present for each placeholder, while an undefined or blank
  // value just closes its section. The flags for a client, a court and a party designation are
  // derived here because the text file can test whether a value is there but can't look inside a
  // list. The reminder about unconfirmed setup is for firms alone.
  return fillText(MATTER_CONTEXT, {
    inHouse,
    operatorRole: operatorRoleSection(options, "matter"),
    profileCard: profileCard(userContact),
    firmContext: firmContextSection(firmContext),
    letterhead: signatureBlock({
      letterhead: options,
      operatorRole: options.operatorRole,
      userContact,
      letterheadFile,
      inHouse,
      personalLetters: false,
      courtBarState: options.courtBarState,
    }),
    officeAddressNote: officeAddressNote(firmContext, inHouse),
    letterheadFile: letterheadFile && letterheadFileBlock(letterheadFile),
    firmPlaybook: options.firmPlaybook?.trim(),
    personalPlaybook: options.personalPlaybook?.trim(),
    clausePositions: options.clausePositions.slice(0, MAX_CLAUSE_POSITIONS).map(positionLine).join("\n"),
    parties: partyLines(parties, inHouse),
    isDesignated: parties.some(({ designation }) => designation?.trim()),
    hasClient: parties.some(({ role }) => role === "client"),
    isSetupUnconfirmed: !options.setupConfirmed && !inHouse,
    today: options.today,
    incidentDate: options.incidentDate?.trim(),
    forum: forumLines(forum),
    hasCourt: Boolean(forum?.court),
    filingForm: filingForm && filingFormPromptBlock(filingForm),
    standingNote: options.standingNote?.trim(),
    memory: options.memoryContext,
    providedAuthorities: options.providedAuthorities?.trim(),
    corpusOverview: options.corpusOverview,
    tools: options.registry.getPrompts(),
    skills: options.skillListing,
    AUTHORITY_NEEDED,
  });
}

function observedForWords(names: readonly string[]): string {
  // With no names to give, the wording stays general instead of ending in an empty list.
  if (names.length === 0) return "the firm's own related matters";
  // One name gives: the firm's own matter "A". Two give: the firm's own matters "A", "B".
  return `the firm's own ${names.length > 1 ? "matters" : "matter"} ${names.map((name) => `"${name}"`).join(", ")}`;
}

function positionLine(position: ClausePosition): string {
  const { clauseKey, label, standardPosition, acceptableFallbacks, neverAccept } = position;
  // An empty list adds nothing, not even its label.
  const list = (name: string, items: readonly string[]) => (items.length > 0 ? ` | ${name}: ${items.join(" / ")}` : "");
  // A position with two fallbacks and no refusals reads: - cap (Liability cap): 12 months' fees |
  // fallbacks: 18 months / 24 months.
  return `- ${clauseKey} (${label}): ${standardPosition}${list("fallbacks", acceptableFallbacks)}${list("never accept", neverAccept)}`;
}

function forumLines(forum: PromptContext["forum"]): string {
  // A matter without a forum yields five undefined values and so an empty string, which counts as
  // no forum when the prompt is filled.
  const { court, captionCourt, venue, jurisdiction, caseNumber } = forum ?? {};
  // The lines are printed in the order of these keys.
  const lines = {
    Court: court,
    "Court in the caption": captionCourt,
    "Division / venue": venue,
    Jurisdiction: jurisdiction,
    "Case number": caseNumber,
  };
  // Missing details are skipped, and each value is flattened so that a line break in a court's
  // name can't begin a new line of the prompt.
  return Object.entries(lines)
    .flatMap(([label, value]) => (value ? [`- ${label}: ${oneLine(value)}`] : []))
    .join("\n");
}
