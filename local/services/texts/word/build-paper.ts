/** Writes the Word file of an edited paper: in the file that it came from, or by the court's rules as the assistant does. */
import { readFile, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { buffer } from "node:stream/consumers";
import type { BuiltPaper } from "../../../../backend/lib/reading/readingService";
import { DOCX_MIME } from "../../../../backend/lib/word/wordFile";
import { type PaperSpec, readPaper } from "../../../../shared/editor/paper";
import { toBuilderRecord } from "../../../../shared/legal/court-rules/builder-record";
import { presetCourtFormat } from "../../../../shared/legal/court-rules/presets";
import { projectFolder } from "../../files";
import { HttpError } from "../../http";
import type { Objects } from "../../storage/objects";
import { runScript } from "../programs/run-program";
import { workOnWord } from "./work-on-word";

/**
 * `earlierKey`: the file that is changed in place, or whose header and footer the paper keeps. `earlierSpec`: the paper as
 * it was before the edits. Either is empty where there is none, never left out: whoever passes the request on would
 * lose it unseen.
 */
export type PaperRequest = {
  spec: string;
  title: string;
  targetKey: string;
  earlierKey: string;
  earlierSpec: string;
};

const BUILDER = join(projectFolder, "resources/skills/docx");

export async function buildPaper(
  objects: Objects,
  { spec: text, title, targetKey, earlierKey, earlierSpec }: PaperRequest,
): Promise<BuiltPaper> {
  const spec = readPaper(text);
  if (!spec || !targetKey) throw new HttpError(400, "The paper can't be read.");
  const courtId = typeof spec.court_format === "string" ? spec.court_format : undefined;
  const record = courtId ? presetCourtFormat(courtId) : undefined;
  const rules = spec.court_record ?? (record && toBuilderRecord(record));
  const earlier = earlierKey ? await buffer(objects.read(earlierKey)) : undefined;
  const build = (paper: PaperSpec) =>
    buildAnew(objects, { ...paper, ...(rules && { court_record: rules }) }, paper.stationery && earlier);
  const isChanged = earlier && !spec.document && (await workOnWord(targetKey, "isChangedInWord", earlier));
  const before = readPaper(earlierSpec);
  const { font, font_size: preferredSizePt } = rules ?? {};
  const made = await workOnWord(targetKey, "finishPaper", {
    earlier,
    document: spec.document,
    before: isChanged && before ? await build(before) : undefined,
    after: spec.document ? undefined : await build(spec),
    texts: { before, after: spec },
    check: { title, isFiling: record !== undefined, record, preferredFaces: [font], preferredSizePt },
  });
  if ("refusal" in made) return { sizeBytes: 0, failures: [], ...made };
  const { bytes, document, header, ...found } = made;
  const read = { ...(document && { document }), ...(header && { stationery: { ...spec.stationery, header } }) };
  await objects.put(targetKey, [bytes], DOCX_MIME);
  return {
    sizeBytes: bytes.length,
    ...found,
    ...((document || header) && { spec: JSON.stringify({ ...spec, ...read }) }),
  };
}

/** With the same program that the assistant builds its papers with. */
async function buildAnew(objects: Objects, spec: PaperSpec, earlier: Uint8Array | undefined): Promise<Uint8Array> {
  const folder = await objects.workFolder();
  try {
    const [output, before] = [join(folder, "paper.docx"), join(folder, "earlier.docx")];
    if (earlier) await writeFile(before, earlier);
    const paths = [BUILDER, folder, output, ...(earlier ? [before] : [])];
    const { code, problem } = await runScript("word/build-paper.py", paths, { input: JSON.stringify(spec) });
    if (code !== 0) throw new Error(`The paper could not be built: ${problem.trim().split("\n").at(-1)}`);
    return await readFile(output);
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}
