/** Makes the PDF or picture in which a window shows a Word file, e-mail or scan. */
import { createReadStream, existsSync } from "node:fs";
import { writeFile } from "node:fs/promises";
import { availableParallelism } from "node:os";
import { basename, extname, join } from "node:path";
import { type FileType, fileTypeOf } from "../../../../backend/lib/documents/fileTypes";
import type { Conversion } from "../../../../backend/lib/reading/readingService";
import { HttpError } from "../../http";
import type { Objects } from "../../storage/objects";
import { readHead } from "../file-head";
import { typeOfFile } from "../file-kind";
import { openFile } from "../pages";
import { outputOf, refuse } from "../programs/problems";
import { isOnPath, MissingProgram, runScript } from "../programs/run-program";
import { unlessTooMuch } from "../programs/too-much";
import { createTurns } from "../programs/turns";
import { runWalled } from "../programs/walls";
import { ownerOf, withCopy } from "../programs/work-copy";
import { openPicture } from "../scans/pictures";
import { courtFonts } from "./court-fonts";
import { makeOfficeProfile } from "./office-profile";

/** How long an office program takes for a document of ordinary size. */
const TYPICAL_MS = 6000;
/** An office program takes a core and up to a gigabyte: where there are few, everybody's files go one by one. */
const turns = createTurns(availableParallelism() < 4 ? 1 : 2, TYPICAL_MS);

/**
 * What office files begin with. The office program would also open web pages and rich text under their names, and puts
 * pictures from this disk into them.
 */
const OFFICE_FILE = /^(?:PK|\xd0\xcf\x11\xe0)/;

/**
 * How the office program is told to read the archives of today's office programs. Left to itself it would also read those
 * of its own form under their names, and puts pictures from this disk into slides of that form.
 */
const FORMS: Partial<Record<FileType, string>> = {
  docx: "MS Word 2007 XML",
  xlsx: "Calc MS Excel 2007 XML",
  pptx: "Impress MS PowerPoint 2007 XML",
};

/** Stores a copy that a window can show: a JPEG of a picture, a PDF of anything else, as the target's ending says. */
export async function convertFile(objects: Objects, storageKey: string, targetKey: string): Promise<Conversion> {
  const fileType = fileTypeOf(storageKey);
  if (extname(targetKey) === ".jpg") return storeCopy(objects, storageKey, targetKey, copyPicture);
  if (fileType === "eml" || fileType === "msg") {
    return storeCopy(objects, storageKey, targetKey, (path, folder) => printMail(path, fileType, folder));
  }
  // While it is missing it is asked for again and again, and large files need not be copied for that.
  if (!isOnPath("soffice")) return { status: "unavailable" };
  const matter = ownerOf(storageKey);
  const waitMs = turns.take(matter);
  if (waitMs > 0) return { busySeconds: waitMs / 1000 };
  try {
    return await storeCopy(objects, storageKey, targetKey, printOfficeFile);
  } finally {
    turns.end(matter);
  }
}

type Copy = (path: string, folder: string) => Promise<string | Conversion | undefined>;

async function storeCopy(objects: Objects, storageKey: string, targetKey: string, make: Copy): Promise<Conversion> {
  const isPicture = extname(targetKey) === ".jpg";
  const convert = () =>
    withCopy(objects, storageKey, async (path, folder): Promise<Conversion> => {
      const copy = await make(path, folder);
      if (copy === undefined) return { status: "unneeded" };
      if (typeof copy !== "string") return copy;
      if (!existsSync(copy)) return { status: "failed" };
      await objects.put(targetKey, createReadStream(copy), isPicture ? "image/jpeg" : "application/pdf");
      return { status: "ready" };
    });
  try {
    return await unlessTooMuch(objects, storageKey, "copy", convert);
  } catch (error) {
    if (error instanceof MissingProgram) return { status: "unavailable" };
    if (error instanceof HttpError) return { status: "failed" };
    throw error;
  }
}

async function copyPicture(path: string, folder: string): Promise<string | undefined> {
  const picture = await openPicture(path);
  const isScan = /^(?:II\*\0|MM\0\*)/.test((await readHead(picture)).toString("latin1", 0, 4));
  if (!isScan) return picture === path ? undefined : picture;
  const copy = join(folder, "copy.jpg");
  outputOf(await runScript("scans/pictures.py", ["copy", picture, copy]));
  return copy;
}

async function printMail(path: string, fileType: "eml" | "msg", folder: string): Promise<string> {
  const copy = join(folder, "copy.pdf");
  const message = (await openFile(path, fileType, folder)).pages.join("\n").replace(/\r\n?/g, "\n");
  outputOf(await runScript("conversion/print-mail.py", [copy], { input: message }));
  return copy;
}

async function printOfficeFile(path: string, folder: string): Promise<string | Conversion> {
  if (!OFFICE_FILE.test((await readHead(path)).toString("latin1", 0, 4))) return { status: "failed" };
  const profile = await makeOfficeProfile(join(folder, "profile"));
  const printed = async (file: string, exporting = "") => {
    const options = [profile, "--headless", "--convert-to", `pdf${exporting}`];
    if ((await readHead(file)).toString("latin1", 0, 2) === "PK") {
      options.push(`--infilter=${FORMS[await typeOfFile(file, file)] ?? refuse("unreadable")}`);
    }
    const args = [...options, "--outdir", join(folder, "out"), file];
    const fonts = await courtFonts();
    const bounds = { seconds: 60, megabytes: 6000, settings: fonts };
    outputOf(await runWalled("soffice", args, { ...bounds, folder, read: [fonts.XDG_DATA_HOME] }));
    // An office program that can't open a file ends as if all were well, without a copy.
    const copy = join(folder, "out", `${basename(file, extname(file))}.pdf`);
    return existsSync(copy) ? copy : refuse("unreadable");
  };
  try {
    const fileType = fileTypeOf(path);
    if (fileType === "docx") return await printPaper(path, folder, printed);
    return await printed(fileType === "xlsx" ? await withWholeRows(path, folder) : path);
  } catch (error) {
    if (error instanceof HttpError && !(await printsBlank(fileTypeOf(path), folder, printed))) {
      return { status: "unavailable" };
    }
    throw error;
  }
}

const office = "urn:oasis:names:tc:opendocument:xmlns:office:1.0";
const BLANK_SLIDES = `<office:document xmlns:office="${office}" office:version="1.3" office:mimetype="application/vnd.oasis.opendocument.presentation"><office:body><office:presentation/></office:body></office:document>`;

/**
 * While it is being installed, an office program opens nothing, or only some kinds of files, and says nothing of it. So
 * a file is to blame only when the program can print a blank one of its kind.
 */
async function printsBlank(
  fileType: FileType,
  folder: string,
  printed: (file: string) => Promise<string>,
): Promise<boolean> {
  const [name, content] =
    fileType === "pptx" ? ["blank.fodp", BLANK_SLIDES] : [fileType === "xlsx" ? "blank.csv" : "blank.txt", "1"];
  await writeFile(join(folder, name), content);
  return printed(join(folder, name)).then(
    () => true,
    () => false,
  );
}

/** The amounts of a workbook's row stay on one page with what they are for. */
async function withWholeRows(path: string, folder: string): Promise<string> {
  // An older form of file under this name is printed as it is.
  if ((await readHead(path)).toString("latin1", 0, 2) !== "PK") return path;
  const fitted = join(folder, "fitted.xlsx");
  const { code } = await runScript("conversion/fit-sheets.py", [path, fitted]);
  // A workbook that is written in another way than most is still to be read.
  return code === 0 ? fitted : path;
}

const WITH_PLACES = `:writer_pdf_Export:${JSON.stringify({
  ExportBookmarksToPDFDestination: { type: "boolean", value: "true" },
})}`;

/** Its tables of contents and authorities get their page numbers, as Word would give them. */
async function printPaper(
  path: string,
  folder: string,
  printed: (file: string, exporting?: string) => Promise<string>,
): Promise<string> {
  const [marked, filled] = [join(folder, "marked.docx"), join(folder, "filled.docx")];
  // Where this fails there is no copy: one that lacks its numbers would pass for the paper.
  const tables = outputOf(await runScript("conversion/page-numbers.py", ["mark", path, marked])).trim();
  if (!tables) return printed(path);
  if (tables === "ready") return printed(marked);
  const places = await printed(marked, WITH_PLACES);
  outputOf(await runScript("conversion/page-numbers.py", ["fill", path, places, filled]));
  return printed(filled);
}
