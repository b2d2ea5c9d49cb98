/** The work on whole papers and folders, done away from the loop that serves the window. */
import { conformCourtDocx } from "../court/docx/conform";
import { courtFormatGate } from "../court/docx/court-format-gate";
import { compareFilings } from "./filing-set/read-papers";
import { readCitedSources } from "./record/cited-sources";
import { findContradictedAbsences } from "./record/contradicted-absences";
import { findMisquotations } from "./record/misquotations";
import { findMissedRequirements } from "./requirements/missed-requirements";
import { scanFile } from "./scan/scan-file";
import type { RequirementContext } from "./types";

/**
 * The one list of jobs: the types below and the functions made by sendJobsTo are drawn from it, so
 * a new entry needs no other change here.
 */
const jobs = {
  scanFile,
  findMisquotations,
  findContradictedAbsences,
  // Passes on the text and the context alone; the job's input type is taken from this function.
  findMissedRequirements: (text: string, context: RequirementContext) => findMissedRequirements(text, context),
  readCitedSources,
  compareFilings,
  courtFormatGate,
  conformCourtDocx,
};

type JobName = keyof typeof jobs;
type Input<Name extends JobName> = Parameters<(typeof jobs)[Name]>;
type Result<Name extends JobName> = Awaited<ReturnType<(typeof jobs)[Name]>>;

/** The jobs as others call them, wherever they are done. */
export type Jobs = { [Name in JobName]: (...input: Input<Name>) => Promise<Result<Name>> };

/**
 * The tie between a job and its input is lost in this form; callers keep it through the types of
 * Jobs.
 */
export type Order = { job: JobName; input: unknown[] };

/**
 * Awaiting the result lets plain and async jobs end alike, and an error thrown by either rejects
 * the promise.
 */
export async function runJob({ job, input }: Order): Promise<unknown> {
  const run = jobs[job] as (...input: unknown[]) => unknown;
  return await run(...input);
}

/**
 * Makes a function for each job that only packs its call: scanFile("a.md") becomes the job
 * "scanFile" with the input ["a.md"]. Where the work is done is up to `run`.
 */
export function sendJobsTo(run: (order: Order) => Promise<unknown>): Jobs {
  const names = Object.keys(jobs) as JobName[];
  return Object.fromEntries(names.map((job) => [job, (...input: unknown[]) => run({ job, input })])) as unknown as Jobs;
}
