/**
 * Holds back papers that don't fit those written in the same turn: at the end of the turn, and for each file as it
 * appears.
 */
import { join } from "node:path";
import { GENERATED_DIR } from "../../../../shared/workspace-paths";
import { reportError } from "../../../shell/report";
import { writeFileInRoot } from "../../../workspace/safe-paths";
import { aside } from "../hand-to-thread";
import type { DeliverableChecks, FilingSetVerdict } from "../types";
import type { FilingSetAnalysis } from "./analyze";
import { buildFactPrompt, checkFacts, type FactCheck, type FactPrompt } from "./fact-check";
import { isWordFile } from "./read-papers";

const AUDIT_FILE = ".tolvo/filing-set-passes.jsonl";

/**
 * A check that throws is reported and then counts as having found nothing, so a fault in the
 * comparison doesn't stop the turn. The same empty answer is given when `compareFilings` finds
 * fewer than two readable Word files, or more than it takes.
 */
export const filingSetGateForRun: DeliverableChecks["filingSetGateForRun"] = async ({ root, files, complete }) => {
  try {
    const compared = await aside.compareFilings(files);
    if (!compared) return { defects: [], review: [] };
    const { papers, analysis } = compared;
    const linesOf = (severity: string, start: string) =>
      analysis.findings.flatMap((finding) => (finding.severity === severity ? `${start}${finding.message}` : []));
    const defects = linesOf("defect", "- Filing set: ");
    const review = linesOf("review", "- ");
    // Without `complete` the loop runs over nothing, and the findings gathered above still stand.
    // Sets are asked about one after another, and one that yields no prompt is passed over.
    for (const set of complete ? analysis.sets : []) {
      const prompt = buildFactPrompt(set, papers);
      if (!complete || !prompt) continue;
      const outcome = await checkFacts(complete, prompt, papers);
      // What this check finds lands in `review`, not in `defects`. A check that failed leaves a
      // line of its own, since silence would read as a pass.
      review.push(...(outcome.ok ? outcome.findings.map((finding) => `- ${finding}`) : [couldNotRun(prompt)]));
      await audit(root, prompt, outcome);
    }
    if (analysis.sets.length > 0) {
      // Two sets of 3 and 2 papers are logged as "3+2".
      const sizes = analysis.sets.map((set) => set.length).join("+");
      console.log(`[filing-set] ${sizes} paper(s): ${defects.length} defect(s), ${review.length} review item(s)`);
    }
    return { defects, review };
  } catch (error) {
    reportError("filing-set-gate", error);
    return { defects: [], review: [] };
  }
};

function couldNotRun({ sworn, papers }: FactPrompt): string {
  const list = (names: string[]) => names.map((name) => `"${name}"`).join(", ");
  const say = papers.length === 1 ? "says" : "say";
  return `- The automatic check that ${list(papers)} ${say} no more than the sworn ${list(sworn)} could not run. Before finishing, compare every factual statement in them against the declaration yourself (same fact, same words, never stronger than sworn), and tell the user this check was not machine-verified.`;
}

/**
 * Records passes and failures alike, with the reason. It catches its own errors because the gate
 * awaits it inside its loop: a throw here would reach the gate's catch and drop the defects
 * already gathered.
 */
async function audit(root: string, { sworn, papers }: FactPrompt, { reason, findings }: FactCheck): Promise<void> {
  const entry = { at: new Date().toISOString(), sworn, papers, outcome: reason, findings };
  try {
    await writeFileInRoot(root, AUDIT_FILE, `${JSON.stringify(entry)}\n`, { append: true });
  } catch (error) {
    reportError("filing-set-audit", error);
  }
}

/** Judges a file among the papers that its turn has written. No model is asked. */
export const createFilingSetCheck =
  (
    matterRoot: (matterId: string) => string,
    turnSiblingsOf: (matterId: string, path: string) => Promise<string[] | null>,
  ): DeliverableChecks["filingSetCheckForFile"] =>
  async (matterId, relPath): Promise<FilingSetVerdict | undefined> => {
    if (!isWordFile(relPath)) return undefined;
    try {
      // A `null`, for no known turn, becomes an empty list and so ends in `undefined`, as a paper
      // written alone does.
      const siblings = (await turnSiblingsOf(matterId, relPath))?.filter(isWordFile) ?? [];
      if (siblings.length < 2 || !siblings.includes(relPath)) return undefined;
      // Built one for one from `siblings`, so that an index means the same file in both lists;
      // `own` and `pathOf` rest on this. Don't filter or sort one of them alone.
      const papers = siblings.map((path) => ({
        name: path.startsWith(`${GENERATED_DIR}/`) ? path.slice(GENERATED_DIR.length + 1) : path,
        abs: join(matterRoot(matterId), path),
      }));
      const own = papers[siblings.indexOf(relPath)]?.name ?? relPath;
      const compared = await aside.compareFilings(papers);
      const pathOf = (name: string) => siblings[papers.findIndex((paper) => paper.name === name)] ?? name;
      return compared && verdictFor(own, compared.analysis, pathOf);
    } catch (error) {
      reportError("filing-set-watch", error);
      return undefined;
    }
  };

function verdictFor(
  own: string,
  { sets, findings }: FilingSetAnalysis,
  pathOf: (name: string) => string,
): FilingSetVerdict | undefined {
  const set = sets.find((members) => members.some(({ name }) => name === own));
  if (!set) return undefined;
  const defects = findings.filter(({ severity }) => severity === "defect");
  // A defect may concern papers that need no change. If the motion alone is at fault, a
  // declaration named only in `documents` gets no `defect`.
  const ownDefects = defects.filter(({ fault }) => fault.includes(own));
  const detail = ownDefects.map(({ message }) => message).join(" ");
  const rules = [...new Set(ownDefects.map(({ code }) => code))].sort();
  return {
    ...(ownDefects.length > 0 && { defect: { detail, rules } }),
    hits: findings
      .filter(({ severity, documents }) => severity === "review" && documents.includes(own))
      .map(({ code, summary }) => ({
        pattern: `filing_set_${code}`,
        match: code,
        unit: 0,
        unitKind: "paragraph",
        snippet: summary,
      })),
    members: Object.fromEntries(set.map(({ name }) => [pathOf(name), codesOf(name, findings)])),
  };
}

/**
 * The message is part of each entry, so two findings with one code stay apart when their wording
 * differs. A defect is listed for the papers at fault, a review item for each paper it concerns.
 */
const codesOf = (name: string, findings: FilingSetAnalysis["findings"]): string[] =>
  findings
    .filter(({ severity, fault, documents }) => (severity === "defect" ? fault : documents).includes(name))
    .map(({ severity, code, message }) => `${severity} ${code} ${message}`);
