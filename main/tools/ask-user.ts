/** The assistant's card of one to four questions to the user, and what the assistant does when nobody answers. */
import { z } from "zod";
import type { AskUserQuestion, QuestionAnswers } from "../../bridge/records";
import { buildTool } from "../agent/tool";

/**
 * Questions and options beyond these limits are cut off and not refused, so a call with too many
 * still gets its card.
 */
const MAX_QUESTIONS = 4;
const MAX_OPTIONS = 4;
/**
 * The schema's description asks for 20 characters; the cut starts only above 24, so a slightly
 * longer header stays whole.
 */
const MAX_HEADER_CHARS = 24;
/**
 * A blank counts as a place to cut only after this index, so that at least nine characters of the
 * header remain.
 */
const MIN_HEADER_CUT = 8;
/** Longer than the host waits, so that a question ends with the sentence below and not with a time-out. */
const TIMEOUT_MS = 16 * 60_000;
/** A lone option that only invites to type is no choice: the card has a field for that. */
const TYPE_IT_YOURSELF = /type|enter|write|freeform|below|other/i;

const NO_ANSWER =
  "The user did not answer (dismissed or timed out). Do not re-ask the same questions; continue with your best judgment or proceed with the default option, saying which assumption you made.";

const PROMPT = `Put one card of one to four questions to the user and wait for the answers. Ask when a request can honestly be read in more than one way and the work would differ: its scope, its format, its audience, the side you are on. Ask before long work, and never to get permission to go on.
Offer two to four concrete options with what each one costs or gains, the one you recommend first with " (Recommended)" at its end. The card adds an "Other" answer by itself. For a personal detail that has no sensible options (a name, a phone number, an address) pass an empty options list: the card shows a text field.`;

/**
 * The schema checks and also reshapes: headers are shortened, options cut, and the texts "true"
 * and "false" accepted as booleans. What the tool's call receives can therefore differ from what
 * the model sent.
 */
const question = z.object({
  question: z
    .string()
    .min(1)
    .describe(
      'One short line of at most 72 characters that ends with "?". Explanations go into the descriptions of the options. A sensible default is the first option, marked " (Recommended)"; never ask the user to type a word such as "default"',
    ),
  header: z
    .string()
    .min(1)
    .transform(clampHeader)
    .describe('One or two words of at most 20 characters, e.g. "Focus area", "Format", "Drafting tone"'),
  kind: z
    .literal("address")
    .optional()
    .describe("Set for a mailing or service address: the card shows a field for each of its parts"),
  prefill: z
    .string()
    .optional()
    .describe(
      'The value for a text field that the record or the user has already given, in exactly those words, to be confirmed or changed. Never a guess, a deduction or a probable form (add no "LLC", "Inc." or state to a name). Leave it out when nothing is known',
    ),
  options: z
    .array(
      z.object({
        label: z.string().min(1).describe("One to five words"),
        description: z.string().describe("What choosing it means"),
      }),
    )
    .transform((options) => {
      // The pattern ignores case and matches anywhere in the label, but is tried only on a list of
      // exactly one. "Leave blank for now" doesn't match and stays, as the description of this
      // field promises.
      const [only] = options;
      return options.length === 1 && only && TYPE_IT_YOURSELF.test(only.label) ? [] : options.slice(0, MAX_OPTIONS);
    })
    .describe('Two to four choices; none for a text field, or the single one "Leave blank for now"'),
  multiSelect: z
    .union([z.boolean(), z.enum(["true", "false"]).transform((text) => text === "true")])
    .default(false)
    .describe("True when several choices may hold at once"),
});

/**
 * Answers that come back as null mean that the user gave none.
 */
export type AskUserDeps = {
  /** `stop` fires when nobody waits for the answers any more. */
  ask(questions: AskUserQuestion[], stop: AbortSignal): Promise<QuestionAnswers>;
};

export const createAskUserTool = ({ ask }: AskUserDeps) =>
  buildTool({
    name: "askUser",
    userFacingName: () => "Ask the user",
    isReadOnly: true,
    isConcurrencySafe: false,
    timeout: TIMEOUT_MS,
    prompt: () => PROMPT,
    inputSchema: () =>
      z.object({
        questions: z
          .array(question)
          .min(1)
          .transform((questions) => questions.slice(0, MAX_QUESTIONS))
          .describe("One to four questions"),
      }),
    // A generator: it yields its progress around the wait and returns the answers at the end. The
    // "answered" stage is reached only with answers, since the error for a missing reply is thrown
    // before it.
    async *call({ questions }, { abortSignal }) {
      yield { type: "ask", stage: "waiting", questions: questions.length };
      const answers = await ask(questions, abortSignal);
      // Only a missing result counts as no answer; an empty object of answers would pass.
      if (!answers) throw new Error(NO_ANSWER);
      yield { type: "ask", stage: "answered" };
      return { answers };
    },
  });

/**
 * "Which side is the client on" is cut to "Which side is the client", whose last blank is at index
 * 17, and so becomes "Which side is the". The last word goes even when it ended exactly at the
 * limit, because the cut doesn't look at the character after it.
 */
function clampHeader(given: string): string {
  const header = given.trim();
  if (header.length <= MAX_HEADER_CHARS) return header;
  const cut = header.slice(0, MAX_HEADER_CHARS);
  const blank = cut.lastIndexOf(" ");
  return (blank > MIN_HEADER_CUT ? cut.slice(0, blank) : cut).trim();
}
