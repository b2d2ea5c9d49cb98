/** The assistant's tools that list and read the documents of related matters, as far as the user may see them. */
import { z } from "zod";
import { buildTool } from "../../agent/tool";
import type { Refusal } from "./saved";

/**
 * Spread into the three tools, so a change here applies to all of them. The flags describe tools
 * that change nothing and whose output comes from documents, not from the user.
 */
const shared = { isReadOnly: true, isConcurrencySafe: true, untrustedOutput: true } as const;

const LIST_PROMPT = `List the matters that share their documents with this one: the same client's other cases, an appeal, related litigation. Call it whenever a related case could hold the answer (the deposition taken in the divorce, the contract in the other matter). Only matters that the user may see are listed. The files of each lie here, read-only, below its folder (Related Matters/<matter>/); listRelatedDocuments shows them.`;

const DOCUMENTS_PROMPT = `List the documents of one related matter, by its id from listRelatedMatters. A document's path below Related Matters/ is the real file, read-only: use it with readDocument (its text), viewDocument (how a page looks) and materializeDocuments (the file itself, for instance for an appendix made of its pages), and cite it as [Related Matters/<matter>/<file> p.N: "quote"].`;

const READ_PROMPT = `Read the text of a related matter's document, by the ids from listRelatedDocuments, in pages as with readDocument. Whatever you use from it, name the matter it comes from, in your reply and in every document you write; never blend it with the facts of this case. For the file itself, use its path with viewDocument or materializeDocuments.`;

/**
 * The schemas below add their own descriptions to this one; `describe` returns a new schema, so
 * they don't overwrite each other.
 */
const id = z.string().min(3);

/**
 * The open index lets further fields through to the model unchanged; the code here reads none of
 * them.
 */
export type RelatedMatter = { matterId?: string; id?: string; folder?: string; [field: string]: unknown };
/**
 * Has the same fields as the input schema of `readRelatedDocument`, whose parsed request is handed
 * on without conversion. Pages count from 1, characters from 0.
 */
export type RelatedReadRequest = {
  relatedMatterId: string;
  documentId: string;
  startPage?: number;
  endPage?: number;
  startChar?: number;
};
/**
 * Each factory takes the whole set and picks the one function it needs, so a single object can
 * build all three tools. The ids link them: `list` gives those for `listDocuments`, which gives
 * those for `readDocument`.
 */
export type RelatedMattersDeps = {
  list(): Promise<RelatedMatter[]>;
  listDocuments(relatedMatterId: string): Promise<object | Refusal>;
  readDocument(request: RelatedReadRequest): Promise<object | Refusal>;
};

export const createListRelatedMattersTool = ({ list }: RelatedMattersDeps) =>
  buildTool({
    ...shared,
    name: "listRelatedMatters",
    userFacingName: () => "Related matters",
    timeout: 20_000,
    prompt: () => LIST_PROMPT,
    inputSchema: () => z.object({}),
    // There is no refusal to handle, as `list` has none in its type; a failure has to come as a
    // rejected promise.
    async *call() {
      yield { type: "research", stage: "related-matters" };
      const relatedMatters = await list();
      // An empty list is a valid answer. The note then tells the model to say so, and otherwise
      // names the next tool to call.
      const note =
        relatedMatters.length === 0
          ? "No related matters share their documents with this one. Say so plainly if asked about another case."
          : "Use listRelatedDocuments with a related matter's id to see its files and their paths; attribute anything you use to that matter by name.";
      return { relatedMatters, note };
    },
  });

export const createListRelatedDocumentsTool = ({ listDocuments }: RelatedMattersDeps) =>
  buildTool({
    ...shared,
    name: "listRelatedDocuments",
    userFacingName: () => "Related matter files",
    prompt: () => DOCUMENTS_PROMPT,
    inputSchema: () => z.object({ relatedMatterId: id.describe("An id from listRelatedMatters") }),
    async *call({ relatedMatterId }) {
      yield { type: "research", stage: "related-documents" };
      // The documents are returned as they came, without a wrapper or a note; a refusal is thrown
      // instead.
      return unlessRefused(await listDocuments(relatedMatterId));
    },
  });

export const createReadRelatedDocumentTool = ({ readDocument }: RelatedMattersDeps) =>
  buildTool({
    ...shared,
    name: "readRelatedDocument",
    userFacingName: () => "Read related-matter document",
    timeout: 45_000,
    prompt: () => READ_PROMPT,
    inputSchema: () =>
      z.object({
        relatedMatterId: id.describe("An id from listRelatedMatters"),
        documentId: id.describe("An id from listRelatedDocuments"),
        startPage: z.number().int().min(1).optional(),
        endPage: z.number().int().min(1).optional(),
        startChar: z.number().int().min(0).optional(),
      }),
    // Leaving out the optional fields leaves them out of the request too: no default page or
    // position is filled in here.
    async *call(request) {
      yield { type: "research", stage: "reading-related-document" };
      return unlessRefused(await readDocument(request));
    },
  });

/**
 * Tells a refusal by an `error` field that holds a string, and throws its text. An answer whose
 * `error` is of another type goes through as data. Nothing is reported here, unlike with
 * `requireSaved` in the tools that write.
 */
function unlessRefused(answer: object | Refusal): object {
  if ("error" in answer && typeof answer.error === "string") throw new Error(answer.error);
  return answer;
}
