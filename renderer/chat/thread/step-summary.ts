/*
 * Turns a run of tool steps into one sentence. Steps are grouped by kind, each kind gives a
 * phrase, and the phrases are joined with commas and a final “and”. Tools without a kind share one
 * phrase at the end.
 */
import type { StepBlock } from "../turn/turn-state";

type Phrase = (count: number, steps: StepBlock[]) => string;

/**
 * Fits nouns that take “a” and a plain “s”, as document and file do.
 */
const plural = (count: number, noun: string) => (count === 1 ? `a ${noun}` : `${count} ${noun}s`);

/** Steps of one kind read as one phrase, in the order in which their kinds first came. */
const KINDS: { tools: string[]; phrase: Phrase }[] = [
  {
    tools: ["readDocument", "viewDocument", "readFile", "readRelatedDocument", "viewVideo"],
    phrase: (count) => `read ${plural(count, "document")}`,
  },
  { tools: ["search", "listFiles", "corpusScan"], phrase: (_, steps) => searchPhrase(steps) },
  {
    tools: [
      ...["legalResearch", "findCase", "readOpinion", "searchStatutes", "lookupStatute", "statuteCoverage"],
      ...["readFederalRegister", "courtFormat"],
    ],
    phrase: () => "researched the law",
  },
  { tools: ["webSearch", "readWebPage", "businessLookup"], phrase: () => "searched the web" },
  { tools: ["verifyCitations"], phrase: () => "verified citations" },
  { tools: ["writeFile"], phrase: (count) => `wrote ${plural(count, "file")}` },
];

/**
 * Kept out of KINDS: summarizeSteps finds this group by object identity.
 */
const OTHERS = {
  tools: [],
  phrase: (count: number) => `took ${count === 1 ? "one more step" : `${count} more steps`}`,
};

/** "Read 4 documents and searched the file for “notice”", with what did not work at the end. */
export function summarizeSteps(steps: StepBlock[]): string {
  const byKind = new Map<(typeof KINDS)[number], StepBlock[]>();
  for (const step of steps) {
    const kind = KINDS.find(({ tools }) => tools.includes(step.toolName)) ?? OTHERS;
    // A Map keeps the order of first insertion, which gives the phrases theirs.
    byKind.set(kind, [...(byKind.get(kind) ?? []), step]);
  }
  const others = byKind.get(OTHERS);
  // Removed before the phrases are built, so that “more steps” comes last, wherever those steps
  // stood.
  byKind.delete(OTHERS);
  const phrases = [...byKind].map(([kind, ofKind]) => kind.phrase(ofKind.length, ofKind));
  if (others) phrases.push(phrases.length > 0 ? OTHERS.phrase(others.length) : `took ${others.length} steps`);
  const sentence = phrases.length > 1 ? `${phrases.slice(0, -1).join(", ")} and ${phrases.at(-1)}` : (phrases[0] ?? "");
  const failed = steps.filter((step) => step.status === "error").length;
  return sentence.charAt(0).toUpperCase() + sentence.slice(1) + (failed > 0 ? ` · ${failed} failed` : "");
}

function searchPhrase(steps: StepBlock[]): string {
  // Repeated queries count once, and labels that don't end in a quotation are passed over. The
  // query is named if exactly one remains, of at most 40 characters.
  const queries = new Set(steps.flatMap((step) => /“(.+)”$/.exec(step.label)?.[1] ?? []));
  const [query] = queries;
  return queries.size === 1 && query && query.length <= 40 ? `searched the file for “${query}”` : "searched the file";
}
