/** Reads the Word files of one turn to compare them as papers filed together; more than 40 are taken for no set. */
import { readFile } from "node:fs/promises";
import { errorCode } from "../../../../shared/reports";
import { reportCaught } from "../../../shell/report";
import { docxNumbers } from "../../word/docx-numbers";
import { docxParagraphLines } from "../../word/docx-text";
import { analyzeFilingSet, type FilingSetAnalysis } from "./analyze";
import type { FilingDoc } from "./read-filing-head";

type PaperFile = { /** As the findings call it. */ name: string; abs: string };

/** More papers written at once are no set that is filed together. */
export const MAX_SET_PAPERS = 40;

/** Reads the Word files among a turn's papers and compares them; nothing when they can't be a set. */
export async function compareFilings(
  files: readonly PaperFile[],
): Promise<{ papers: FilingDoc[]; analysis: FilingSetAnalysis } | undefined> {
  const papers: FilingDoc[] = [];
  for (const file of files) {
    if (!isWordFile(file.name)) continue;
    if (papers.length === MAX_SET_PAPERS) return undefined;
    const paper = await readFilingDoc(file);
    if (paper) papers.push(paper);
  }
  return papers.length > 1 ? { papers, analysis: analyzeFilingSet(papers) } : undefined;
}

export function isWordFile(path: string): boolean {
  return path.toLowerCase().endsWith(".docx");
}

async function readFilingDoc({ name, abs }: PaperFile): Promise<FilingDoc | undefined> {
  try {
    const bytes = await readFile(abs);
    const paragraphs = docxParagraphLines(bytes);
    return paragraphs && { name, paragraphs, numbers: docxNumbers(bytes) };
  } catch (error) {
    reportCaught("filing-set-read", errorCode(error));
    return undefined;
  }
}
