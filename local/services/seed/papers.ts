/*
 * Reads each paper from disk, puts its bytes into the storage, extracts its pages and writes the
 * rows that describe it. storePaper handles one file; insertPapers waits for all of a matter's
 * files before it writes any row, so a file that can't be read leaves no document rows for that
 * matter. The new document ids are then joined to the papers, and the remaining tables are filled
 * from the joined list.
 */
import { createHash, randomUUID } from "node:crypto";
import { readFile } from "node:fs/promises";
import { basename, extname, join } from "node:path";
import type { Doc, Id } from "../../../backend/_generated/dataModel";
import { projectFolder } from "../files";
import type { Objects } from "../storage/objects";
import { extractText } from "../texts/extract-text";
import { type Firm, leadOf, pick } from "./firm";
import type { SeedMatter, SeedPaper } from "./matters";

const FILE_TYPES: Record<string, Doc<"documents">["fileType"]> = { pdf: "pdf", docx: "docx", xlsx: "xlsx", eml: "eml" };
const CONTENT_TYPES: Record<string, string> = {
  pdf: "application/pdf",
  docx: "application/vnd.openxmlformats-officedocument.wordprocessingml.document",
  xlsx: "application/vnd.openxmlformats-officedocument.spreadsheetml.sheet",
  eml: "message/rfc822",
};
/**
 * Looked up by file type, not extension. The type `other` has no entry and falls back to
 * `plain_text`.
 */
const EXTRACTION_METHODS: Record<string, Doc<"documentPages">["extractionMethod"]> = {
  pdf: "pdf_text",
  docx: "docx_mammoth",
  xlsx: "excel_csv",
  eml: "email_parse",
};

/** Puts a matter's papers into the storage and their text into the backend, as if they had been read already. */
export async function insertPapers(firm: Firm, matter: SeedMatter, matterId: Id<"projects">): Promise<void> {
  const { insert, objects, now, organizationId } = firm;
  const uploadedBy = firm.people[leadOf(matter)];
  // The files are handled at once, but the results keep the order of `matter.papers`, which the
  // pairing with `ids` relies on.
  const papers = await Promise.all(matter.papers.map((paper) => storePaper(objects, organizationId, matterId, paper)));
  const ids = await insert(
    "documents",
    papers.map(({ paper, file, pages }, i) => ({
      ...file,
      organizationId,
      matterId,
      uploadedBy,
      source: "upload" as const,
      status: paper.isScan ? ("needs_ocr" as const) : ("ready" as const),
      updatedAt: now - i * 60_000,
      pageCount: pages.length,
      ...(paper.folder && { relativePath: `${paper.folder}/${file.filename}` }),
      ...(paper.provenance && { provenance: paper.provenance }),
      ...(paper.privilege && { privilegeFlag: paper.privilege, privilegeState: "confirmed" as const }),
      manifestLite: {
        summary: paper.summary,
        documentClass: paper.documentClass,
        ...(paper.date && { dates: [paper.date] }),
      },
    })),
  );
  // Joins papers and ids by position. A paper without an id drops out, so the rows below can count
  // on `documentId`.
  const each = papers.flatMap((paper, i) => {
    const documentId = ids[i];
    return documentId ? [{ ...paper, documentId }] : [];
  });
  await insert(
    "documentVersions",
    each.map(({ documentId, file }) => ({
      documentId,
      versionNumber: 1,
      source: "upload" as const,
      ...pick(file, ["storageKey", "sizeBytes", "contentHash"]),
      byAgent: false,
      actorUserId: uploadedBy,
    })),
  );
  // Uploads lie 11 hours apart, and each byte moves one back another 10 ms: 360,000 bytes make an
  // hour.
  await insert(
    "auditEntries",
    each.map(({ documentId, file }, i) => ({
      organizationId,
      matterId,
      documentId,
      actorUserId: uploadedBy,
      action: "doc.upload",
      timestamp: now - (i + 1) * 11 * 3600_000 - file.sizeBytes * 10,
      metadata: pick(file, ["filename", "fileType", "sizeBytes"]),
    })),
  );
  await insert(
    "documentManifests",
    each.map(({ documentId, paper, pages }) => ({
      documentId,
      matterId,
      ...pick(paper, ["summary", "documentClass"]),
      pageCount: pages.length,
      madeAt: now,
    })),
  );
  // A scan gets no page rows, although its document still has a page count. An empty page is kept
  // as empty text so that the later pages keep their numbers.
  await insert(
    "documentPages",
    each.flatMap(({ documentId, paper, file, pages }) =>
      paper.isScan
        ? []
        : pages.map((text, i) => ({
            documentId,
            pageNumber: i + 1,
            text: text ?? "",
            extractionMethod: EXTRACTION_METHODS[file.fileType] ?? ("plain_text" as const),
          })),
    ),
  );
}

async function storePaper(
  objects: Objects,
  organizationId: Id<"organizations">,
  matterId: Id<"projects">,
  paper: SeedPaper,
) {
  const filename = basename(paper.file);
  const bytes = await readFile(join(projectFolder, "local/services/seed/files", paper.file));
  // The random part keeps two papers with the same file name in one matter from overwriting each
  // other.
  const storageKey = `org_${organizationId}/matter_${matterId}/${randomUUID()}/${filename}`;
  // `Complaint.pdf` gives `pdf`. The lookups are case-sensitive, and an extension they lack, such
  // as `txt`, becomes type `other` with a plain text content type.
  const extension = extname(filename).slice(1);
  const fileType = FILE_TYPES[extension] ?? "other";
  // Has to finish before the extraction, which is given the storage key and not the bytes.
  await objects.put(storageKey, [bytes], CONTENT_TYPES[extension] ?? "text/plain; charset=utf-8");
  const { pages } = await extractText(objects, storageKey, fileType);
  const contentHash = createHash("sha256").update(bytes).digest("hex");
  return { paper, pages, file: { filename, fileType, storageKey, sizeBytes: bytes.length, contentHash } };
}
