/** The work on whole papers and folders, done away from the loop that serves the window. */
import { findContradictedAbsences, findMissedRequirements } from "./record/absence-check";
import { findMisquotations } from "./record/record-quotes";
import { findMissedRequirements } from "./requirements/evaluate";
import { scanFile } from "./scan/scan-file";

export const jobs = { scanFile, findMisquotations, findContradictedAbsences, findMissedRequirements };

export type Jobs = typeof jobs;
