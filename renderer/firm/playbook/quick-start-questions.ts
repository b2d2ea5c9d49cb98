/** The five questions of the quick start, and how their answers become the firm's first playbook. */

export const QUESTIONS = [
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

export type Answers = Partial<Record<(typeof QUESTIONS)[number]["id"], string>>;

/** The first playbook, from the answers that were given. */
export function compose(answers: Answers): string {
  const blocks = QUESTIONS.flatMap(({ id, heading }) => {
    const answer = answers[id]?.trim();
    return answer ? [`## ${heading}\n\n${answer}`] : [];
  });
  return `# Firm playbook\n\n${blocks.join("\n\n")}\n`;
}
