/** The work on whole papers and folders, done away from the loop that serves the window. */
import { compareFilings } from "./filing-set/read-papers";
import { findContradictedAbsences } from "./record/absence-check";
import { findMisquotations } from "./record/record-quotes";
import { findMissedRequirements } from "./requirements/evaluate";
import { scanFile } from "./scan/scan-file";

export const jobs = { compareFilings, scanFile, findMisquotations, findContradictedAbsences, findMissedRequirements };

export type Jobs = typeof jobs;
