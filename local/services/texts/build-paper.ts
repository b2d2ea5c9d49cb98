/** Turns an edited paper into its Word file by the court's rules, with the same program that the assistant uses. */
import { readFile, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { BuiltPaper } from "../../../backend/lib/reading/readingService";
import { DOCX_MIME } from "../../../backend/lib/word/wordFile";
import { courtFormatGate } from "../../../main/legal/court/docx/court-format-gate";
import { readPaper } from "../../../shared/editor/paper";
import { toBuilderRecord } from "../../../shared/legal/court-rules/builder-record";
import { presetCourtFormat } from "../../../shared/legal/court-rules/presets";
import { projectFolder } from "../files";
import { HttpError } from "../http";
import type { Objects } from "../storage/objects";
import { runScript } from "./programs";

/** `earlierKey`: the file whose header and footer the paper keeps. */
export type PaperRequest = { spec: string; title: string; targetKey: string; earlierKey?: string };

const BUILDER = join(projectFolder, "resources/skills/docx");

/** Builds a paper with the same program that the assistant builds its papers with, and checks it as those are checked. */
export async function buildPaper(
  objects: Objects,
  { spec: text, title, targetKey, earlierKey }: PaperRequest,
): Promise<BuiltPaper> {
  const spec = readPaper(text);
  if (!spec || !targetKey) throw new HttpError(400, "The paper can't be read.");
  const courtId = typeof spec.court_format === "string" ? spec.court_format : undefined;
  const record = courtId ? presetCourtFormat(courtId) : undefined;
  const rules = spec.court_record ?? (record && toBuilderRecord(record));
  const folder = await objects.workFolder();
  try {
    const output = join(folder, "paper.docx");
    const input = JSON.stringify({ ...spec, ...(rules && { court_record: rules }) });
    const earlier = join(folder, "earlier.docx");
    if (earlierKey) await writeFile(earlier, objects.read(earlierKey));
    const paths = [BUILDER, folder, output, ...(earlierKey ? [earlier] : [])];
    const { code, problem } = await runScript("build-paper.py", paths, { input });
    if (code !== 0) throw new Error(`The paper could not be built: ${problem.trim().split("\n").at(-1)}`);
    const bytes = await readFile(output);
    await objects.put(targetKey, [bytes], DOCX_MIME);
    const { font, font_size: preferredSizePt } = rules ?? {};
    const check = { title, isFiling: record !== undefined, record, preferredFaces: [font], preferredSizePt };
    const { violation, checkedAgainst } = courtFormatGate(bytes, check);
    const failures = (violation?.violations ?? []).map(({ message }) => ({ message }));
    return { sizeBytes: bytes.length, failures, ...(checkedAgainst && { checkedAgainst }) };
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}
