/** The interview about how somebody works, so far as it goes without a real model: fixed questions, and a profile of the answers. */
import { isRecord } from "../../../../shared/is-record";
import type { Step } from "../scripted-steps";
import type { Finding } from "./conversation";

const option = (label: string, description: string) => ({ label, description });

/**
 * The wording of each question is also the key under which profileOf looks up its answer, and the
 * header becomes a heading of the profile.
 */
const QUESTIONS = [
  { header: "Role", question: "What is your role?", options: [] },
  {
    header: "Drafting voice",
    question: "How should the letters I draft for you sound?",
    options: [
      option("Plain and short", "The point first, reasons after it."),
      option("Formal", "Full sentences and the customary courtesies."),
    ],
  },
  {
    header: "Risk",
    question: "How much risk do you accept in a contract?",
    options: [
      option("Cautious", "Every departure from our terms is raised."),
      option("Balanced", "Only what could do real harm is raised."),
    ],
  },
];

/**
 * Both tools must be there, since the interview asks with one and saves with the other. Otherwise
 * the request is treated like any other question.
 */
export const asksForInterview = (question: string, tools: ReadonlySet<string | undefined>): boolean =>
  /\bpersonal setup\b/i.test(question) && tools.has("askUser") && tools.has("savePlaybook");

/**
 * Each call finds its place from the findings: ask, then save, then report. The order of the
 * checks is the order of the interview.
 */
export function interview(findings: readonly Finding[]): Step[] {
  const asked = findings.find(({ tool }) => tool === "askUser");
  if (!asked) return [{ text: "First, how you work.\n\n" }, { tool: "askUser", input: { questions: QUESTIONS } }];
  const answers = asked.result?.answers;
  // Also reached when the asking itself gave no result; it ends here, before anything is saved.
  if (!isRecord(answers)) return [{ text: "Nothing was answered, so I have written nothing down." }];
  const saved = findings.find(({ tool }) => tool === "savePlaybook");
  if (!saved) return [{ tool: "savePlaybook", input: { scope: "personal", markdown: profileOf(answers) } }];
  if (saved.failure) return [{ text: `Your profile could not be saved: ${saved.failure}` }];
  return [{ text: "Saved. Your profile holds your answers, and you can change it by hand." }];
}

/**
 * Goes through the questions, not the answers, so every heading appears and an answer to an
 * unknown question is dropped. Only a missing answer gets the filler; an empty text stays empty.
 */
const profileOf = (answers: Record<string, unknown>): string =>
  [
    "# How I work",
    "Written from my answers in the setup interview. What I change here by hand stands.",
    ...QUESTIONS.map(({ header, question }) => `## ${header}\n\n${String(answers[question] ?? "Not answered yet.")}`),
  ].join("\n\n");
