import type { AskUserQuestion } from "../../../shared/chat";
import { isRecord } from "../../../shared/is-record";

/**
 * The questions of a call as the model wrote them, before any tool has checked them. The backend takes a message only
 * when every field fits, so whatever doesn't is left out here.
 */
export function askedQuestions(input: unknown): AskUserQuestion[] | undefined {
  const questions = isRecord(input) ? input.questions : undefined;
  if (!Array.isArray(questions)) return undefined;
  return questions.filter(isRecord).flatMap((asked) => {
    const question = text(asked.question);
    if (!question) return [];
    return [
      {
        question,
        header: text(asked.header),
        options: (Array.isArray(asked.options) ? asked.options : [])
          .filter(isRecord)
          .map((option) => ({ label: text(option.label), description: text(option.description) })),
        multiSelect: asked.multiSelect === true || asked.multiSelect === "true",
        ...(asked.kind === "address" ? { kind: "address" as const } : {}),
        ...(text(asked.prefill) ? { prefill: text(asked.prefill) } : {}),
      },
    ];
  });
}

const text = (value: unknown): string => (typeof value === "string" ? value : "");
