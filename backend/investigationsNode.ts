/**
 * Captures a web page as evidence, with its hashes, files it in the matter, and writes its certificate and the search
 * log.
 */
import { v } from "convex/values";
import { CAPTURE_FILES, type CaptureFileKind } from "../shared/documents/capture-files";
import { sha256 } from "../shared/sha256";
import { plainText } from "../shared/text/web-text";
import { api, internal } from "./_generated/api";
import type { Doc, Id } from "./_generated/dataModel";
import { action, internalMutation, internalQuery } from "./_generated/server";
import { currentUser, findRecord, requireRecord, requireUser } from "./access";
import { log } from "./investigations";
import { registerDocument } from "./lib/documents/documentRecords";
import { fileTypeOf } from "./lib/documents/fileTypes";
import { writeObject } from "./lib/documents/objectStorage";
import { fileNameFrom, savePaper } from "./lib/drafts/writeIntoDrafts";
import { deleteFiles } from "./lib/erase";
import { invalid, notFound, refuse } from "./lib/errors";
import { askResearch } from "./lib/gateway";
import { sayIn } from "./lib/ownWords";
import { personName } from "./lib/people";
import { availabilityOf, countWebUse } from "./lib/webSearch/webSearchAllowance";
import type { Paragraph } from "./lib/word/wordFile";
import { speaksToMachines } from "./lib/wordsToMachines";
import { audit } from "./lib/writeAudit";
import { hashes } from "./schema/research";

/** What a site said when it won't show the page; asking again changes nothing. */
const REFUSALS: Partial<Record<number, string>> = {
  400: "This isn't the address of a page.",
  403: "This site doesn't let its pages be captured.",
  404: "This page is no longer there.",
};
/** Far more than any capture takes; by then nobody works on it any more. */
const GIVE_UP_MS = 5 * 60_000;
/**
 * Stands in where the gateway gives no reason of its own, and for whatever throws during a
 * capture. In both cases the person may try again.
 */
const UNREACHED = "The page couldn't be reached. Try again later.";

// Capturing a page

export const openResult = action({
  args: { resultId: v.id("investigationResults") },
  // An action can't touch the database itself, so the work has three steps: beginCapture claims
  // the result and names a folder, the page is fetched and stored here, and finishCapture or
  // failCapture writes down the outcome. An empty answer means that the page was kept or that
  // there was nothing to do; `failed` is a text for the person.
  handler: async (ctx, args): Promise<{ failed?: string }> => {
    const begun = await ctx.runMutation(internal.investigationsNode.beginCapture, args);
    // The result is in a state from which no capture starts, such as capturing or ready. A second
    // click is no error.
    if (!begun) return {};
    // The result wasn't claimed in this case and keeps its state, so failCapture has nothing to
    // undo.
    if ("failed" in begun) return begun;
    const { folder } = begun;
    // The caller gets the text even where failCapture passes over the result because another run
    // has taken its place.
    const fail = async (failed: string, canRetry: boolean) => {
      await ctx.runMutation(internal.investigationsNode.failCapture, { ...args, folder, failed, canRetry });
      return { failed };
    };
    try {
      const answer = await askResearch("web-capture", { url: begun.url });
      if (!answer.ok) {
        const refusal = refusalOf(answer);
        // A refusal goes before the gateway's own reason and rules out another attempt. A 404
        // without a reason gives "This page is no longer there." and canRetry false; a 500 without
        // one gives UNREACHED and canRetry true.
        return await fail(refusal ?? answer.reason ?? UNREACHED, refusal === undefined);
      }
      const page = answer.body as CapturedPage;
      // A picture alone isn't enough, because fileCapture needs the PDF or the text as the
      // document. Text of nothing but white space counts as none.
      if (!page.pdf && !page.text?.trim()) return await fail("The page is empty.", true);
      // The files are stored before the mutation runs, so the evidence row names files that are
      // already there.
      await ctx.runMutation(internal.investigationsNode.finishCapture, {
        ...args,
        ...(await storeCapture(begun, page)),
      });
      return {};
    } catch (error) {
      console.error("[capture] a page couldn't be kept:", error);
      // What was thrown goes to the console, and the person gets the general text. Had
      // finishCapture gone through after all, the state would no longer be capturing and
      // failCapture would leave it alone.
      return fail(UNREACHED, true);
    }
  },
});

/** Why there will never be a copy; undefined where another attempt may bring one. */
function refusalOf({ status, reason = "" }: { status: number; reason?: string }): string | undefined {
  // Asked before the status, so that this text wins even where the status has one of its own, as
  // 400 does.
  if (reason.includes("unsupported content type")) return "This address leads to a file, not to a page.";
  // A reason about the public web is passed on word for word. Otherwise the status decides, and
  // one that isn't in the table, such as 500, gives undefined.
  return reason.includes("public web") ? reason : REFUSALS[status];
}

/** What the gateway took of a page; the PDF and the picture in base64. */
type CapturedPage = { url: string; title: string; capturedAt: number; text: string; pdf?: string; png?: string };
/**
 * The order here is the order in which the files are written and then listed in the record. The
 * record itself is missing because it is made from the others.
 */
const TYPES = { pdf: "application/pdf", png: "image/png", txt: "text/plain; charset=utf-8" } as const;

/** Keeps each file with its SHA-256, and a record that names them all. */
async function storeCapture(
  { url: requestedUrl, title, folder }: { url: string; title: string; folder: string },
  page: CapturedPage,
) {
  // The address asked for and the one the page came from can differ, as after a redirect. The
  // record names both.
  const { url: finalUrl, capturedAt } = page;
  // An entry is falsy where there is nothing to keep: no base64, or text of white space. Text that
  // is kept goes in as it came, untrimmed.
  const contents = {
    pdf: page.pdf && bytesOf(page.pdf),
    png: page.png && bytesOf(page.png),
    txt: page.text.trim() && new TextEncoder().encode(page.text),
  };
  // Holds the kinds that were really stored. The size handed back at the end is that of the PDF,
  // or else of the text, which is the choice fileCapture makes for the document.
  const files: Partial<Record<CaptureFileKind, { name: string; bytes: number; sha256: string }>> = {};
  for (const [kind, type] of Object.entries(TYPES) as [keyof typeof TYPES, string][]) {
    const bytes = contents[kind];
    if (!bytes) continue;
    const name = CAPTURE_FILES[kind];
    // The hash is taken from the very bytes that are written next, so it describes the stored
    // file.
    files[kind] = { name, bytes: bytes.length, sha256: await sha256(bytes) };
    // `buffer` is the whole memory behind the array. The array must fill it, as the one from
    // bytesOf does; a view into a larger buffer would be stored with foreign bytes around it.
    await writeObject(`${folder}/${name}`, bytes.buffer, type);
  }
  const record = { title: page.title || title, requestedUrl, finalUrl, capturedAt: new Date(capturedAt).toISOString() };
  // Made after the loop, because it lists the name, size and SHA-256 of the files stored there.
  // Its own hash can't stand inside it and is added to the returned hashes instead.
  const json = new TextEncoder().encode(JSON.stringify({ ...record, files: Object.values(files) }, null, 2));
  await writeObject(`${folder}/${CAPTURE_FILES.json}`, json.buffer, "application/json");
  // A kind that wasn't stored has no key here. finishCapture derives the storage keys and hasPdf
  // from the keys that exist.
  const hashes = Object.fromEntries(Object.entries(files).map(([kind, file]) => [kind, file.sha256]));
  return {
    capturedAt,
    finalUrl,
    folder,
    sizeBytes: (files.pdf ?? files.txt)?.bytes ?? 0,
    sha256: { ...hashes, json: await sha256(json) },
  };
}

/**
 * atob gives one character for one byte, with codes from 0 to 255: "QUI=" becomes "AB" and then
 * 65, 66. Invalid base64 throws, which openResult turns into a failed capture.
 */
const bytesOf = (base64: string): Uint8Array<ArrayBuffer> =>
  Uint8Array.from(atob(base64), (character) => character.charCodeAt(0));

/**
 * A claimed capture with its folder, a refusal that left the result as it was, or null where no
 * capture starts.
 */
type Begun = { url: string; title: string; folder: string } | { failed: string } | null;

/**
 * Checks and claims in one transaction. Convex keeps mutations from interleaving, so of two calls
 * at the same moment one claims the result and the other finds it capturing and gets null.
 */
export const beginCapture = internalMutation({
  args: { resultId: v.id("investigationResults") },
  handler: async (ctx, { resultId }): Promise<Begun> => {
    // The right to write is settled here for the whole capture. The later steps are internal and
    // know the capture by its folder.
    const result = await requireRecord(ctx, "write", resultId);
    // Open are a new result and a failed one that may be tried again. A page that failed with
    // canRetry false stays failed.
    if (result.state !== "new" && !(result.state === "failed" && result.canRetry)) return null;
    const matter = await ctx.db.get(result.matterId);
    if (!matter) return notFound();
    const { offReason } = await availabilityOf(ctx, matter);
    // Asked before countWebUse, so that a matter without web access isn't charged for a page.
    if (offReason) return { failed: offReason };
    // The page counts from here on. Neither failCapture nor giveUpCapture gives it back, so
    // another attempt counts anew.
    if (!(await countWebUse(ctx, matter, "pages", (await requireUser(ctx))._id))) {
      return {
        failed: (await sayIn(ctx, matter.organizationId))("The firm has used up its page captures for this month."),
      };
    }
    // A new id for this attempt. It becomes both captureRun and the end of the folder, and by that
    // match the later steps tell the running capture from an earlier one.
    const capture = crypto.randomUUID();
    await ctx.db.patch(result._id, { state: "capturing", failure: undefined, captureRun: capture });
    // Scheduled in the same transaction as the patch, so the result can't be left capturing
    // without somebody to end it.
    await ctx.scheduler.runAfter(GIVE_UP_MS, internal.investigationsNode.giveUpCapture, { resultId, capture });
    await log(ctx, result.investigationId, "opened", result.url);
    // isUnderWay compares the end of this path with captureRun, so nothing may be added behind the
    // id.
    const folder = `org_${matter.organizationId}/matter_${matter._id}/web/${capture}`;
    return { url: result.url, title: result.title, folder };
  },
});

/** Ends a capture that the backend was torn away from, as by a power failure. */
export const giveUpCapture = internalMutation({
  args: { resultId: v.id("investigationResults"), capture: v.string() },
  // The id matters where a capture failed after one minute and was begun again after four. The
  // first timer then fires at five minutes, finds the state capturing, and must spare a run that
  // is one minute old.
  handler: async (ctx, { resultId, capture }) => {
    const result = await ctx.db.get(resultId);
    if (result?.state !== "capturing" || result.captureRun !== capture) return;
    // Should the page still come in after this, finishCapture finds the state changed and deletes
    // its files.
    await ctx.db.patch(resultId, { state: "failed", failure: "The capture was interrupted.", canRetry: true });
  },
});

/** Each capture has a folder of its own. Given up and begun again meanwhile, the page may long stand in the files. */
const isUnderWay = (result: Doc<"investigationResults"> | null, folder: string): boolean =>
  result?.state === "capturing" && folder.endsWith(`/${result.captureRun}`);

export const failCapture = internalMutation({
  args: { resultId: v.id("investigationResults"), folder: v.string(), failed: v.string(), canRetry: v.boolean() },
  handler: async (ctx, { resultId, folder, failed, canRetry }) => {
    // A late failure must not overwrite a newer run, nor a result that was already given up.
    if (!isUnderWay(await ctx.db.get(resultId), folder)) return;
    // beginCapture goes by canRetry: false closes the result to further attempts.
    await ctx.db.patch(resultId, { state: "failed", failure: failed, canRetry });
  },
});

export const finishCapture = internalMutation({
  args: {
    resultId: v.id("investigationResults"),
    capturedAt: v.number(),
    finalUrl: v.string(),
    folder: v.string(),
    sizeBytes: v.number(),
    sha256: hashes,
  },
  handler: async (ctx, { folder, ...capture }) => {
    const result = await ctx.db.get(capture.resultId);
    // Built from the kinds that have a hash, so `keys` and `sha256` in the evidence row cover the
    // same files.
    const keys = Object.fromEntries(
      Object.keys(capture.sha256).map((kind) => [kind, `${folder}/${CAPTURE_FILES[kind as CaptureFileKind]}`]),
    );
    // No row would ever name these files once the result is gone or the run was replaced, so they
    // are deleted here.
    if (!result || !isUnderWay(result, folder)) return deleteFiles(ctx, Object.values(keys));
    // Evidence from earlier captures of this result stays and is counted: after two rows the new
    // one is version 3.
    const former = await ctx.db
      .query("webEvidence")
      .withIndex("by_result", (q) => q.eq("resultId", result._id))
      .collect();
    // Later versions keep the item number of the first. The first takes the last six characters of
    // the result's id in capitals, so an id that ends in k3x9ab gives WEB-K3X9AB.
    const evidenceId = await ctx.db.insert("webEvidence", {
      ...capture,
      matterId: result.matterId,
      version: former.length + 1,
      hasPdf: capture.sha256.pdf !== undefined,
      itemId: former[0]?.itemId ?? `WEB-${result._id.slice(-6).toUpperCase()}`,
      keys,
    });
    // evidenceId moves to the newest version, and that is the one fileCapture puts into the files.
    await ctx.db.patch(result._id, { state: "ready", evidenceId, canRetry: false });
  },
});

// Filing it

export const accept = action({
  args: { resultId: v.id("investigationResults") },
  handler: async (ctx, args): Promise<null> => ctx.runMutation(internal.investigationsNode.fileCapture, args),
});

export const fileCapture = internalMutation({
  args: { resultId: v.id("investigationResults") },
  handler: async (ctx, { resultId }): Promise<null> => {
    const result = await requireRecord(ctx, "write", resultId);
    // Accepting twice makes no second document. A page that was taken out of the files may be
    // filed again.
    if (result.state === "accepted" && !result.removedFromFiles) return null;
    const evidence = result.evidenceId && (await ctx.db.get(result.evidenceId));
    const matter = await ctx.db.get(result.matterId);
    // The PDF goes before the text. The ending of the name, the size and the content hash follow
    // the same order of choice and have to change together with it.
    const storageKey = evidence && (evidence.keys.pdf ?? evidence.keys.txt);
    if (!matter || !storageKey) return invalid("This page hasn't been captured yet.");
    const user = await requireUser(ctx);
    const filename = `${captureName(result)}.${evidence.keys.pdf ? "pdf" : "txt"}`;
    const { itemId, capturedAt, finalUrl } = evidence;
    // The document gets the storage key of the captured file itself. certificateFacts later
    // compares that key with the evidence to see whether the document is still the same file.
    const documentId = await registerDocument(ctx, {
      organizationId: matter.organizationId,
      matterId: matter._id,
      filename,
      storageKey,
      sizeBytes: evidence.sizeBytes,
      fileType: fileTypeOf(filename),
      relativePath: `Web/${filename}`,
      source: "web_capture",
      uploadedBy: user._id,
      contentHash: evidence.sha256.pdf ?? evidence.sha256.txt,
      webCapture: { capturedAt, finalUrl, itemId, pdfSha256: evidence.sha256.pdf, evidenceId: evidence._id },
    });
    // Clearing removedFromFiles makes the check at the top hold again, so the next click does
    // nothing.
    await ctx.db.patch(result._id, { state: "accepted", documentId, removedFromFiles: false });
    await log(ctx, result.investigationId, "accepted", result.url);
    await audit(ctx, { action: "doc.web_capture", matterId: matter._id, documentId, metadata: { filename } });
    return null;
  },
});

/** The assistant reads the name in its list of files, so a title that speaks to machines, or looks like a mark, is none. */
function captureName({ title, host }: Doc<"investigationResults">): string {
  // Brackets become spaces: "[1] Report" loses the look of a mark and keeps its words.
  const words = plainText(title).replace(/[[\]]/g, " ");
  return fileNameFrom(speaksToMachines(words) ? host : words || host);
}

// Papers about it

export const captureCertificate = action({
  args: { documentId: v.id("documents") },
  handler: async (ctx, args): Promise<{ documentId: Id<"documents"> }> => {
    const facts = await ctx.runQuery(internal.investigationsNode.certificateFacts, args);
    if (!facts) return notFound("This document is no longer there, or it is no captured page.");
    const { document, capture, hashes, signer } = facts;
    // The second point says that the hashes date from the capture. That holds because the rows
    // come from the evidence that finishCapture wrote; nothing is computed anew here.
    const paragraphs: Paragraph[] = [
      { text: "Certification of a Captured Web Page", style: "title" },
      { text: "Federal Rule of Evidence 902(14)", bold: true },
      { text: `I, ${signer}, certify under penalty of perjury that the following is true and correct:` },
      {
        text: `1. The document “${document.filename}” (item ${capture.itemId}) is a copy of the page at ${capture.finalUrl}, captured on ${new Date(capture.capturedAt).toISOString()} (UTC) by an electronic process.`,
      },
      {
        text: "2. At the time of capture, the process computed the SHA-256 value of each file. An identical value today shows that the file is an exact copy of what was captured.",
      },
      { rows: [["File", "SHA-256"], ...hashes] },
      { text: "Date: ____________________\n\nSignature: ____________________\n\nName and title: ____________________" },
    ];
    const filename = `Certificate ${capture.itemId}.docx`;
    return { documentId: await savePaper(ctx, { matterId: document.matterId, filename, paragraphs, by: "Tolvo" }) };
  },
});

/**
 * `hashes` holds pairs of file name and SHA-256, ready to follow the heading row of the table.
 */
type CertificateFacts = {
  document: { filename: string; matterId: Id<"projects"> };
  capture: NonNullable<Doc<"documents">["webCapture"]>;
  hashes: string[][];
  signer: string;
};

export const certificateFacts = internalQuery({
  args: { documentId: v.id("documents") },
  handler: async (ctx, { documentId }): Promise<CertificateFacts | null> => {
    // The right to write is asked although this is a query, because captureCertificate goes on to
    // save a paper in the matter.
    const document = await findRecord(ctx, "write", "documents", documentId);
    const user = await currentUser(ctx);
    // With the empty object a missing document and a missing field look alike, and the one check
    // below covers both.
    const { matterId, webCapture: capture, filename, storageKey } = document ?? {};
    if (!matterId || !capture || !filename || !storageKey || !user) return null;
    const evidence = capture.evidenceId && (await ctx.db.get(capture.evidenceId));
    // Somebody signs under penalty of perjury that this very file is what was captured.
    if (evidence && !Object.values(evidence.keys).includes(storageKey)) {
      return invalid("This file was changed after the page was captured. Restore its first version, then certify it.");
    }
    // A kind without a hash gives an empty list, which flatMap drops, so the table has no blank
    // rows.
    const hashes = Object.entries(evidence ? evidence.sha256 : {}).flatMap(([file, hash]) =>
      hash ? [[CAPTURE_FILES[file as CaptureFileKind], hash]] : [],
    );
    return { document: { filename, matterId }, capture, hashes, signer: personName(user) };
  },
});

export const exportLog = action({
  args: { investigationId: v.id("investigations") },
  handler: async (ctx, args): Promise<{ filename: string }> => {
    const found = await ctx.runQuery(internal.investigationsNode.readLog, args);
    if (!found) return refuse("NOT_FOUND", "This search is no longer there.");
    const filename = `Search log - ${fileNameFrom(found.title)}.docx`;
    // The heading rows fix the order of the columns. readLog builds its rows in the same order, so
    // a column has to be changed in both places.
    const paragraphs: Paragraph[] = [
      { text: `Search log: ${found.title}`, style: "title" },
      { text: "Searches", style: "heading" },
      { rows: [["Words", "Source", "State", "Pages"], ...found.queries] },
      { text: "Pages", style: "heading" },
      { rows: [["Title", "Address", "State"], ...found.results] },
      { text: "Steps", style: "heading" },
      { rows: [["Time (UTC)", "Who", "Step", "Words or address"], ...found.steps] },
    ];
    const documentId = await savePaper(ctx, {
      matterId: found.matterId,
      filename,
      paragraphs,
      by: "person",
      isForFirm: true,
    });
    // Exported before, the log got a number behind its name.
    const saved = await ctx.runQuery(api.documents.get, { documentId });
    // Where the document can't be read back, the name that was asked for is given instead.
    return { filename: saved?.filename ?? filename };
  },
});

type SearchLog = {
  matterId: Id<"projects">;
  title: string;
  queries: string[][];
  results: string[][];
  steps: string[][];
};

export const readLog = internalQuery({
  args: { investigationId: v.id("investigations") },
  handler: async (ctx, { investigationId }): Promise<SearchLog | null> => {
    // exportLog saves its paper in this matter, so reading the log for it asks for the right to
    // write.
    const search = await findRecord(ctx, "write", "investigations", investigationId);
    if (!search) return null;
    const queries = await ctx.db
      .query("investigationQueries")
      .withIndex("by_investigation", (q) => q.eq("investigationId", investigationId))
      .collect();
    const results = await ctx.db
      .query("investigationResults")
      .withIndex("by_investigation", (q) => q.eq("investigationId", investigationId))
      .collect();
    const steps = await ctx.db
      .query("investigationLog")
      .withIndex("by_investigation", (q) => q.eq("investigationId", investigationId))
      .collect();
    // Cells are strings, so the count of pages is turned into text.
    return {
      matterId: search.matterId,
      title: search.title,
      queries: queries.map(({ text, source, status, resultCount }) => [text, source, status, String(resultCount)]),
      results: results.map(({ title, url, state }) => [plainText(title), url, state]),
      steps: await Promise.all(
        steps.map(async ({ at, userId, event, text = "" }) => {
          // A step stays in the log even if its user no longer exists; the name is then left
          // empty.
          const user = await ctx.db.get(userId);
          // The first 19 characters of the ISO text end with the seconds, so "T07:08:09.123Z" at
          // its end becomes " 07:08:09".
          return [new Date(at).toISOString().slice(0, 19).replace("T", " "), user ? personName(user) : "", event, text];
        }),
      ),
    };
  },
});
