/** What the backend has done with the files it registered: their text read, their pages recognised, their form changed. */
import type { Doc } from "../../../backend/_generated/dataModel";
import type { FileType } from "../../../backend/lib/documents/fileTypes";
import { isRecord } from "../../../shared/is-record";
import { type Exchange, HttpError, readJson, requireProgram } from "../http";
import { convertFile } from "../texts/conversion/convert";
import { extractText } from "../texts/extract-text";
import { findFileType } from "../texts/file-kind";
import { unlockPdf } from "../texts/pdf/unlock";
import { drawSmaller } from "../texts/scans/pictures";
import { recognisePages } from "../texts/scans/recognise-pages";
import { transcribe } from "../texts/speech";
import { buildPaper } from "../texts/word/build-paper";
import {
  checkLayout,
  copyWithoutModel,
  readAsHtml,
  readAsPaper,
  takeLetterhead,
  writeLetter,
} from "../texts/word/read-word";
import type { Objects } from "./objects";

/**
 * Gives undefined for a path that is not in the table, so the caller can go on and treat the
 * request as one for an object. Finding the work reads nothing yet: the request is checked and
 * parsed only when the returned function runs.
 */
export function findWork(path: string): ((objects: Objects, exchange: Exchange) => Promise<unknown>) | undefined {
  const work = FILE_WORK[path];
  return work && (async (objects, exchange) => work(objects, await readRequest(exchange)));
}

/**
 * The fields that are read as text. Both the type and readRequest are built from this list, so a
 * name added here is typed and filled in at once.
 */
const TEXTS = ["storageKey", "targetKey", "earlierKey", "earlierSpec", "password", "spec", "title"] as const;

/**
 * One shape for the whole table. The fields are always there, because readRequest puts an empty or
 * zero value where the sender gave none, and a worker can't tell the two apart.
 */
type WorkRequest = Record<(typeof TEXTS)[number], string> & {
  fileType: FileType;
  /**
   * Whole numbers only: [1, 2.5, "3"] arrives as [1], since the others are dropped and not rounded
   * or converted.
   */
  pages: number[];
  second: number;
  docType: Doc<"documents">["docType"];
  signature: string[];
  isByPerson: boolean;
};

/**
 * The keys are full paths, matched exactly. An entry takes from the request just what its worker
 * needs, and what its promise yields is sent back as JSON.
 */
const FILE_WORK: Record<string, (objects: Objects, request: WorkRequest) => Promise<unknown>> = {
  "/local/extract": (objects, { storageKey, fileType }) => extractText(objects, storageKey, fileType),
  "/local/measure": async (objects, { storageKey }) => ({
    ...(await objects.measure(storageKey)),
    fileType: await findFileType(objects, storageKey),
  }),
  "/local/recognise": async (objects, { storageKey, fileType, pages }) => ({
    pages: await recognisePages(objects, storageKey, fileType, pages),
  }),
  "/local/picture": (objects, { storageKey }) => drawSmaller(objects, storageKey),
  "/local/transcribe": (objects, { storageKey, second }) => transcribe(objects, storageKey, second),
  "/local/convert": (objects, { storageKey, targetKey }) => convertFile(objects, storageKey, targetKey),
  "/local/build-paper": buildPaper,
  "/local/word-html": (objects, { storageKey }) => readAsHtml(objects, storageKey),
  "/local/word-paper": (objects, { storageKey, earlierKey, earlierSpec }) =>
    readAsPaper(objects, storageKey, earlierKey, earlierSpec),
  "/local/word-layout": (objects, { storageKey, earlierKey, ...question }) =>
    checkLayout(objects, storageKey, earlierKey, question),
  "/local/word-without-model": (objects, { storageKey, targetKey }) => copyWithoutModel(objects, storageKey, targetKey),
  "/local/letterhead": (objects, { storageKey }) => takeLetterhead(objects, storageKey),
  "/local/letter": (objects, { storageKey, targetKey, spec }) => writeLetter(objects, storageKey, targetKey, spec),
  "/local/unlock": async (objects, request) => {
    // The result goes to the target key and not into the answer, so an empty object is returned to
    // give the caller valid JSON.
    await unlockPdf(objects, request);
    return {};
  },
};

/** Only our own backend asks, never a page of some web site. */
async function readRequest(exchange: Exchange): Promise<WorkRequest> {
  // Comes before the body is read, so a caller that is turned away costs no parsing.
  requireProgram(exchange);
  const body = await readJson(exchange);
  if (!isRecord(body)) throw new HttpError(400, "The request is not an object.");
  // A missing field and one of the wrong type both become the empty string; a number is not turned
  // into text.
  const text = (name: string) => (typeof body[name] === "string" ? body[name] : "");
  return {
    ...(Object.fromEntries(TEXTS.map((name) => [name, text(name)])) as Record<(typeof TEXTS)[number], string>),
    fileType: text("fileType") as FileType,
    docType: text("docType") as Doc<"documents">["docType"],
    signature: Array.isArray(body.signature) ? body.signature.map(String) : [],
    isByPerson: body.isByPerson === true,
    second: typeof body.second === "number" ? body.second : 0,
    pages: Array.isArray(body.pages) ? body.pages.filter(Number.isInteger) : [],
  };
}
