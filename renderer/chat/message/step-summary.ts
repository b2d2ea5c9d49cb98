/** Sums up what Tolvo did, as in “Read 4 documents and searched the web”, and how many steps did not work. */
import { capitalized } from "../../../shared/text/capitalized";
import { OWN_NOTES } from "../turn/tool-labels";
import type { StepBlock } from "../turn/turn-state";

type Phrase = (count: number, steps: StepBlock[]) => string;
type Kind = { tools: string[]; phrase: Phrase };

const plural = (count: number, noun: string) => (count === 1 ? `a ${noun}` : `${count} ${noun}s`);

/** Steps of one kind read as one phrase, in the order in which their kinds first came. */
const KINDS: Kind[] = [
  {
    tools: ["readDocument", "viewDocument", "readFile", "readRelatedDocument", "viewVideo"],
    phrase: (_, steps) => `read ${plural(documentsOf(steps), "document")}`,
  },
  { tools: ["search", "corpusScan"], phrase: (_, steps) => searchPhrase(steps) },
  { tools: ["listFiles"], phrase: () => "looked through the files" },
  {
    tools: [
      "legalResearch",
      "findCase",
      "readOpinion",
      "searchStatutes",
      "lookupStatute",
      "statuteCoverage",
      "readFederalRegister",
      "courtFormat",
    ],
    phrase: () => "researched the law",
  },
  { tools: ["webSearch", "readWebPage", "businessLookup"], phrase: () => "searched the web" },
  { tools: ["verifyCitations"], phrase: () => "verified citations" },
  { tools: ["writeFile"], phrase: (count) => `wrote ${plural(count, "file")}` },
];

const OTHERS: Kind = { tools: [], phrase: (count) => (count === 1 ? "one more step" : `${count} more steps`) };

/** "Read 4 documents and searched the file for “notice”", with what did not work at the end. */
export function summarizeSteps(steps: StepBlock[]): string {
  const done = steps.filter((step) => step.status === "done");
  const failed = steps.length - done.length;
  const failures = failed > 0 ? `${failed} ${failed === 1 ? "step" : "steps"} did not work` : "";
  return [capitalized(describe(done)), failures].filter(Boolean).join(" · ");
}

function describe(steps: StepBlock[]): string {
  const byKind = new Map<Kind, StepBlock[]>();
  for (const step of steps) {
    const kind = (step.label !== OWN_NOTES && KINDS.find(({ tools }) => tools.includes(step.toolName))) || OTHERS;
    byKind.set(kind, [...(byKind.get(kind) ?? []), step]);
  }
  const others = byKind.get(OTHERS)?.length ?? 0;
  byKind.delete(OTHERS);
  const phrases = [...byKind].map(([kind, ofKind]) => kind.phrase(ofKind.length, ofKind));
  if (others > 0) phrases.push(`took ${phrases.length > 0 ? OTHERS.phrase(others, []) : plural(others, "step")}`);
  return phrases.length > 1 ? `${phrases.slice(0, -1).join(", ")} and ${phrases.at(-1)}` : (phrases[0] ?? "");
}

/** A document that was read in several pieces is one. */
function documentsOf(steps: StepBlock[]): number {
  const names = steps.map(
    ({ label, id }) => /^\w+ (?:sources\/)?(.+?)(?: page by page| \(.+\))?$/.exec(label)?.[1] ?? id,
  );
  return new Set(names).size;
}

function searchPhrase(steps: StepBlock[]): string {
  const queries = new Set(steps.flatMap((step) => /“(.+)”$/.exec(step.label)?.[1] ?? []));
  const [query] = queries;
  const isPlain = query && query.length <= 40 && !/[\\|[\](){}*+?^$]/.test(query);
  return queries.size === 1 && isPlain ? `searched the file for “${query}”` : "searched the file";
}
