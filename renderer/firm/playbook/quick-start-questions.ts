/** The five questions of the quick start, and how their answers become the firm's first playbook. */
import { type Edition, editionProfile } from "../../../shared/editions";

/**
 * The order here is the order in the form and in the finished playbook. `as const` keeps each `id`
 * as a literal, and the type of the answers is built from those literals.
 */
const FIRM_QUESTIONS = [
  {
    id: "practice",
    label: "Who are your clients, and which courts do you appear in most?",
    heading: "Practice focus",
    example: "Injured people and their families. We are mostly in D.C. Superior Court and the federal district court.",
  },
  {
    id: "style",
    label: "How should letters and drafts sound?",
    heading: "House style",
    example: "Formal but plain English. Short paragraphs. No Latin where English serves.",
  },
  {
    id: "positions",
    label: "Anything your firm always does — or never does?",
    heading: "Standard positions",
    example: "We always send a preservation letter before filing. We never discuss settlement figures by e-mail.",
  },
  {
    id: "signing",
    label: "Who signs what, and when should a partner look first?",
    heading: "Signing & review",
    example: "Letters go out under the lead attorney’s name. A partner reviews every demand and every court filing.",
  },
  {
    id: "limits",
    label: "Anything Tolvo should never do without asking?",
    heading: "Hard limits",
    example:
      "Never put a settlement number into a draft without a partner. Flag questions of privilege; don’t decide them.",
  },
] as const;

/**
 * The wording is free, but `id` must be one of the firm's, so a department question with an
 * unknown id does not compile.
 */
type Question = Record<"label" | "heading" | "example", string> & { id: (typeof FIRM_QUESTIONS)[number]["id"] };

/**
 * The same ids as for a firm, with other wording. The question about style is shared and taken by
 * position, so `FIRM_QUESTIONS[1]` has to remain that one if the list above is reordered.
 */
const DEPARTMENT_QUESTIONS: readonly Question[] = [
  {
    id: "practice",
    label: "What does the company do, and with whom does it sign most of its contracts?",
    heading: "The business",
    example:
      "We run home health clinics in three states. Our counterparties are landlords, software vendors and insurers.",
  },
  FIRM_QUESTIONS[1],
  {
    id: "positions",
    label: "Anything the legal department always does — or never does?",
    heading: "Standard positions",
    example: "We always ask for a cap on liability. We never accept a contract that renews itself.",
  },
  {
    id: "signing",
    label: "Who signs what, and when should the general counsel look first?",
    heading: "Signing & review",
    example: "The head of a unit signs up to $50,000. The general counsel reads every contract above that.",
  },
  {
    id: "limits",
    label: "Anything Tolvo should never do without asking?",
    heading: "Hard limits",
    example: "Never agree to exclusivity without the general counsel. Flag questions of privilege; don’t decide them.",
  },
];

/**
 * Typed by `Edition`, so an edition without questions does not compile.
 */
export const QUESTIONS: Record<Edition, readonly Question[]> = { firm: FIRM_QUESTIONS, in_house: DEPARTMENT_QUESTIONS };

/**
 * A question may be missing or blank; `compose` treats both alike.
 */
export type Answers = Partial<Record<Question["id"], string>>;

/** The first playbook, from the answers that were given. */
export function compose(answers: Answers, edition: Edition): string {
  // An empty array makes `flatMap` drop the question together with its heading: " \n" trims to
  // nothing and leaves no trace.
  const blocks = QUESTIONS[edition].flatMap(({ id, heading }) => {
    const answer = answers[id]?.trim();
    return answer ? [`## ${heading}\n\n${answer}`] : [];
  });
  // With no answers at all this would still give the title and blank lines. The quick start
  // prevents that by disabling its button while everything is blank.
  return `# ${editionProfile(edition).playbookLabel}\n\n${blocks.join("\n\n")}\n`;
}
