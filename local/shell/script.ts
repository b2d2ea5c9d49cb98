/**
 * What the desktop process asked of the operating system, and the answers a test prepared. While a test
 * directs the application, nothing is put to a user and nothing opens outside.
 */

export type Asked = { kind: string; details: unknown };

const asked: Asked[] = [];
const answers = new Map<string, unknown[]>();

export const isScripted = (): boolean => process.env.TOLVO_SCRIPTED === "1" || process.env.VITEST !== undefined;

/** Keeps the question; answers with the test's next reply for it, if there is one. */
export function record<Reply>(kind: string, details: unknown): Reply | undefined {
  if (!isScripted()) return undefined;
  // Functions and windows say nothing to whoever reads the record from another process.
  asked.push({ kind, details: JSON.parse(JSON.stringify(details ?? null)) });
  return answers.get(kind)?.shift() as Reply | undefined;
}

export const shellScript = {
  answer(kind: string, ...replies: unknown[]): void {
    answers.set(kind, [...(answers.get(kind) ?? []), ...replies]);
  },
  /** Everything asked since the last call. */
  takeAsked: (): Asked[] => asked.splice(0),
  reset(): void {
    asked.length = 0;
    answers.clear();
  },
};

/** What a test says to the application's shell from outside. */
export type Order = { answer: string; replies: unknown[] } | { takeAsked: true } | { clickMenu: string[] };
