/** The work on whole papers and folders, done away from the loop that serves the window. */
import { scanFile } from "./scan/scan-file";

export const jobs = { scanFile };

export type Jobs = typeof jobs;
