/*
 * Runs the tool with an ask function that stands in for the card, and looks at the questions that
 * reach it after the input schema has checked and reshaped them. The last test covers the two ways
 * to fail: nobody answers, or the input is refused.
 */
import { expect, test } from "vitest";
import type { AskUserQuestion } from "../../bridge/records";
import { createAskUserTool } from "./ask-user";
import { runTool, toolContext } from "./testing";

const options = (...labels: string[]) => labels.map((label) => ({ label, description: "" }));

async function cardFor(questions: object[]): Promise<AskUserQuestion[]> {
  let card: AskUserQuestion[] = [];
  const ask = async (asked: AskUserQuestion[]) => {
    card = asked;
    return { "Which?": "This" };
  };
  const result = await runTool(createAskUserTool({ ask }), { questions }, toolContext("/"));
  expect(result).toEqual({ answers: { "Which?": "This" } });
  return card;
}

// The cut falls at the last blank within 24 characters. In the last case the only blank is at
// index 1, too early to be used, so the word itself is cut.
test.each([
  ["  Format  ", "Format"],
  ["Preferred drafting tone for letters", "Preferred drafting tone"],
  ["Which side is the client on", "Which side is the"],
  ["A verylongwordwithoutbreaksatall", "A verylongwordwithoutbre"],
])("the label %j is shown as %j", async (header, shown) => {
  const [question] = await cardFor([{ question: "Which?", header, options: [], multiSelect: "true" }]);
  expect(question).toEqual({ question: "Which?", header: shown, options: [], multiSelect: true });
});

test("too many choices are cut, and a lone invitation to type is none", async () => {
  const ask = (labels: string[]) => ({ question: "Which?", header: "x", options: options(...labels) });
  // Of six choices four stay, the lone invitation becomes an empty list, a lone "Yes" stays, and
  // the fifth question is dropped.
  const card = await cardFor([ask([..."abcdef"]), ask(["Type your own answer"]), ask(["Yes"]), ask([]), ask([])]);
  expect(card.map((question) => question.options.length)).toEqual([4, 0, 1, 0]);
});

test("without an answer the model goes on by itself; a question without choices is refused", async () => {
  const tool = createAskUserTool({ ask: async () => null });
  const question = { question: "Which?", header: "x" };
  await expect(runTool(tool, { questions: [{ ...question, options: [] }] }, toolContext("/"))).rejects.toThrow(
    "Do not re-ask the same questions",
  );
  // Leaving the options out is an error, while an empty list is valid and asks for a text field.
  await expect(runTool(tool, { questions: [question] }, toolContext("/"))).rejects.toThrow("questions.0.options");
  await expect(runTool(tool, { questions: [] }, toolContext("/"))).rejects.toThrow("Invalid input");
});
