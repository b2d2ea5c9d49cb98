/** Whether a guest may move, put aside or bring back files of theirs: not when another file gets another path by that. */
import { extensionStart, sanitizePathSegment } from "../../../shared/disk-file-names";
import { uniqueSourceRelPaths } from "../../../shared/workspace-paths";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { findRecord } from "../../access";
import { documentsFrom } from "../../relatedMattersAgent";
import { invalid } from "../errors";
import { sayIn } from "../ownWords";

type Document = Doc<"documents">;

/**
 * On everybody's computer files of one name in one folder are told apart by numbers, and the oldest has none. Where a
 * guest's older file came or went, the firm's would get another number, and the guest's next file could lie at the path
 * by which chats and papers name the firm's.
 */
export async function refuseFirmsPlace(
  ctx: MutationCtx,
  matter: Doc<"projects">,
  files: readonly Document[],
  change: (file: Document) => Partial<Document>,
): Promise<void> {
  const changed = new Map(files.map((file) => [file._id, { ...file, ...change(file) }]));
  const names = [...files, ...changed.values()].flatMap(({ filename, relativePath = "" }) => [
    filename,
    // A folder can have the name of a file, which then gets a number, too.
    ...relativePath.split("/").filter((folder) => folder.includes(".")),
  ]);
  const around = new Map<Id<"documents">, Document>();
  for (const beginning of new Set(names.flatMap(beginningsOf))) {
    for await (const document of documentsFrom(ctx, matter, beginning)) around.set(document._id, document);
  }
  const before = pathsOf([...around.values()]);
  const after = pathsOf([...around.values()].map((document) => changed.get(document._id) ?? document));
  for (const { _id, filename } of around.values()) {
    if (changed.has(_id) || before.get(_id) === after.get(_id)) continue;
    if (await findRecord(ctx, "contribute", "documents", _id)) continue;
    const say = await sayIn(ctx, matter.organizationId);
    invalid(
      say`Chats and papers would no longer find “${filename}”, which lies beside it under the same name. Ask the firm to do this.`,
    );
  }
}

/** How the names begin of all files that may get a number because of this one. */
function beginningsOf(name: string): string[] {
  const plain = sanitizePathSegment(name).replace(/(?: \(\d+\))+(?=(?:\.[^.]*)?$)/, "");
  // It may stand for a sign that no disk takes.
  const mark = plain.indexOf("_", 1);
  if (mark > 0) return [plain.slice(0, mark)];
  const stem = plain.slice(0, extensionStart(plain));
  return stem === plain ? [plain] : [`${stem}.`, `${stem} (`];
}

const pathsOf = (documents: readonly Document[]): Map<string, string> =>
  new Map(
    uniqueSourceRelPaths(
      documents
        .filter(({ source, archivedAt }) => source !== "generated" && !archivedAt)
        .map(({ _id: id, _creationTime: createdAt, filename, relativePath }) => ({
          id,
          createdAt,
          filename,
          relativePath,
        })),
    ),
  );
