/** Reads the words off scans and photographs (OCR), and says how sure it is of them. */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import type { Objects } from "../../storage/objects";
import { readHead } from "../file-head";
import { outputOf } from "../programs/problems";
import { runProgram, runScript } from "../programs/run-program";
import { withCopy } from "../programs/work-copy";

/** A page whose words have to be read off a picture; `title` goes before them. */
export type Picture = { path: string; page: number; kind: "pdf" | "picture"; title?: string };
export type Page = string | Picture;

const SCAN_DPI = "200";
/** One page takes two seconds; one that takes so long has no words that anybody could use. */
const PAGE_SECONDS = 30;

/** What was read off a picture, and how sure that is, from 0 to 1. */
export type Words = { text: string; confidence: number };

export async function readPicture(path: string): Promise<Page[]> {
  const file = await openPicture(path);
  const count = Number(outputOf(await runScript("scans/pictures.py", ["count", file])));
  return Array.from({ length: count }, (_, index) => ({ path: file, page: index + 1, kind: "picture" }));
}

/** Telephones save photographs in a form of their own, now and then under the name of another. */
export async function openPicture(path: string): Promise<string> {
  const isOwnForm = /^ftyp(?:hei|hev|mif1|msf1)/.test((await readHead(path)).toString("latin1", 4, 12));
  if (!isOwnForm) return path;
  const copy = `${path}.jpg`;
  outputOf(await runProgram("heif-convert", ["-q", "92", path, copy]));
  return copy;
}

/** The first page of a stored picture as a JPEG, upright and no larger than a model takes. */
export const drawSmaller = (objects: Objects, key: string): Promise<{ data: string }> =>
  withCopy(objects, key, async (path, folder) => {
    const drawn = join(folder, "drawn.jpg");
    outputOf(await runScript("scans/pictures.py", ["page", await openPicture(path), "1", drawn]));
    return { data: await readFile(drawn, "base64") };
  });

/** Reads the words off a page. A picture that can't be read has none; `name` is for files on the way. */
export async function readWords({ path, page, kind, title }: Picture, name: string): Promise<Words> {
  const [picture, words] = [`${name}.png`, `${name}-words`];
  const one = ["-f", `${page}`, "-l", `${page}`, "-singlefile"];
  const drawn =
    kind === "pdf"
      ? await runProgram("pdftoppm", [...one, "-gray", "-r", SCAN_DPI, "-png", path, name], { seconds: PAGE_SECONDS })
      : await runScript("scans/pictures.py", ["page", path, `${page}`, picture], { seconds: PAGE_SECONDS });
  if (drawn.code !== 0) return { text: "", confidence: 0 };
  // Scans lie on their side or on their head: with this mode the program turns them first.
  const options = ["-l", "eng", "--psm", "1", "txt", "tsv"];
  const { code } = await runProgram("tesseract", [picture, words, ...options], { seconds: PAGE_SECONDS });
  if (code !== 0) return { text: "", confidence: 0 };
  const text = withPronouns(await readFile(`${words}.txt`, "utf8"))
    .replaceAll("\f", "")
    .trim();
  const confidence = confidenceIn(await readFile(`${words}.tsv`, "utf8"));
  return { text: title ? `${title}\n\n${text}` : text, confidence };
}

const AFTER_I =
  "am|was|have|had|do|did|don['’]t|didn['’]t|can|could|will|would|should|may|might|must|never|also|just|think|thought|know|knew|saw|see|said|told|went|came|got|heard|believe|remember|recall|wanted|asked|called|took|left|signed|paid|received";
const LINE_FOR_I = new RegExp(
  `(?<=^[“"‘(]?|[.?!:;,] [“"‘(]?)\\|(?= [a-z])|(?<=\\s)\\|(?= (?:${AFTER_I})\\b)|\\|(?=['’](?:m|d|ve|ll)\\b)`,
  "gm",
);

/** An "I" is easily read as the line of a table; where a sentence begins or goes on with a verb it is none. */
export const withPronouns = (text: string): string => text.replace(LINE_FOR_I, "I");

/** A line for each word, its confidence in percent in the eleventh column; lines without a word have -1 there. */
function confidenceIn(table: string): number {
  const values = table.split("\n").map((line) => Number(line.split("\t")[10]));
  const known = values.filter((value) => value >= 0);
  return known.reduce((sum, value) => sum + value, 0) / 100 / (known.length || 1);
}
