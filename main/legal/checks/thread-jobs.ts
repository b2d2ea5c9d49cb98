/** The work on whole papers and folders, done away from the loop that serves the window. */
import { findContradictedAbsences } from "./record/absence-check";
import { findMisquotations } from "./record/record-quotes";
import { scanFile } from "./scan/scan-file";

export const jobs = { scanFile, findMisquotations, findContradictedAbsences };

export type Jobs = typeof jobs;
