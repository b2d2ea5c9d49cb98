/**
 * The assistant's tool that reads a Federal Register document: its opening, the passages on a subject, or one part
 * after another.
 */
import { z } from "zod";
import { DAY_FORM } from "../../../shared/is-day";
import { buildTool } from "../../agent/tool";
import {
  FR_PART_CHARS,
  federalRegisterPageAt,
  federalRegisterPassages,
  federalRegisterPlainText,
} from "./federal-register-text";
import type { ResearchDeps, Search } from "./source-answers";

const TIMEOUT_MS = 60_000;
/**
 * Texts, not requests: a fourth document pushes out the one that was stored first.
 */
const KEPT_DOCUMENTS = 3;
const MIN_TEXT_CHARS = 200;

const PROMPT = `Read a Federal Register document's own text. Use this, never readWebPage or an address of the official publication sites that you wrote yourself, whenever you need what such a document says. Find it first with legalResearch (connector "federalregister") and pass document_number and publication_date exactly.
Three ways to read:
- without focus and part: the opening, with agency, action, summary and dates, and the number of parts;
- focus: a few words naming a CFR section, a defined term or a policy; answers with passages, each with its printed page and part;
- part: that numbered part straight through, to read on from a passage.
Cite what you use as [verified: federalregister] with the FR page, and quote only text that this tool returned. When it errs or the focus finds nothing, say so: do not fall back to memory or to readWebPage.`;

/**
 * A document number needs a hyphen and otherwise holds only letters and digits, as in
 * "2024-01234". `focus` and `part` may both be absent, which gives the opening.
 */
const input = z.object({
  documentNumber: z
    .string()
    .regex(/^[A-Za-z0-9]{1,6}-[A-Za-z0-9-]{1,20}$/)
    .describe("The document_number of a federalregister search result"),
  publicationDate: z.string().regex(DAY_FORM).describe("The publication_date of the same result"),
  focus: z.string().min(3).max(300).optional(),
  part: z.number().int().positive().optional(),
});

const CITE = "Cite as [verified: federalregister] with the FR page. Quote only text returned here.";

/**
 * The map lives as long as the tool made here and is shared by its calls, so reading on by part or
 * with another focus doesn't fetch the document again.
 */
export function createReadFederalRegisterTool({ search }: Pick<ResearchDeps, "search">) {
  const documents = new Map<string, string>();
  return buildTool({
    name: "readFederalRegister",
    userFacingName: () => "Read the Federal Register",
    isReadOnly: true,
    isConcurrencySafe: true,
    untrustedOutput: true,
    timeout: TIMEOUT_MS,
    prompt: () => PROMPT,
    inputSchema: () => input,
    // `part` defaults to 1, the opening. It has no effect when a focus is given, since that branch
    // returns first.
    async *call({ documentNumber, publicationDate, focus, part = 1 }) {
      yield { type: "research", stage: "reading-federal-register" };
      const key = `${publicationDate}:${documentNumber}`;
      // Only finished texts are kept, so two simultaneous calls for a new document may both fetch
      // it.
      const text = documents.get(key) ?? (await fetchText(search, key));
      // A missing document is an answer for the model, not an error, and isn't remembered: the
      // next call asks again. Other failures throw in `fetchText`.
      if (text === undefined) {
        return {
          found: false,
          reason:
            "The Federal Register has no document under that number and date. Check both against the search result; the date is the PUBLICATION date, not the effective or filing date.",
          note: "No text was retrieved. Do not describe the document from memory.",
        };
      }
      // A text that is already kept isn't stored again.
      if (!documents.has(key)) keep(documents, key, text);

      // 50,000 characters make three parts: two of 24,000 and a last one of 2,000.
      const parts = Math.max(1, Math.ceil(text.length / FR_PART_CHARS));
      const document = { documentNumber, publicationDate, parts };
      if (focus !== undefined) {
        // Passages number their part by the same `FR_PART_CHARS`, so the model can hand that
        // number back as `part`.
        const passages = federalRegisterPassages(text, focus);
        const note =
          passages.length === 0
            ? "None of the focus words appear in this document. Try the document's own terms (a CFR section number, a defined term), or read it by part. Do not describe what it says from memory."
            : `${CITE} These are the passages that best match the focus, in document order; read on with \`part\` if one is cut short.`;
        return { ...document, passages, note };
      }

      // Without this check a part past the end would come back as empty text and look like a real
      // answer.
      if (part > parts) {
        throw new Error(`This document has ${parts} part${parts === 1 ? "" : "s"}; there is no part ${part}.`);
      }
      // Part 2 starts at character 24,000, wherever that falls, so a sentence may run over from
      // one part to the next. The page is sought in the full text, because its mark usually stands
      // before the cut.
      const start = (part - 1) * FR_PART_CHARS;
      const page = federalRegisterPageAt(text, start);
      return {
        ...document,
        part,
        ...(page !== undefined && { page }),
        text: text.slice(start, start + FR_PART_CHARS),
        note:
          parts === 1
            ? `${CITE} This is the whole document.`
            : `${CITE} This is part ${part} of ${parts}. For a long rule, call again with a \`focus\` rather than reading every part.`,
      };
    },
  });
}

/** Nothing when there is no such document. */
async function fetchText(search: Search, key: string): Promise<string | undefined> {
  // The query of this connector is the key itself, date first: "2024-01-05:2024-01234".
  const answer = await search("federalregister-document", key);
  if ("error" in answer) throw new Error(answer.error);
  if (answer.status === 404) return undefined;
  if (answer.status !== 200) {
    throw new Error(`The Federal Register returned ${answer.status}. Say the document could not be read.`);
  }
  const text = federalRegisterPlainText(answer.body);
  // Measured after markup and scripts are gone, so a page that consists of little else is reported
  // as unreadable rather than kept as a document.
  if (text.length < MIN_TEXT_CHARS) {
    throw new Error("The Federal Register returned no readable text for that document.");
  }
  return text;
}

/**
 * A Map yields its keys in the order of insertion, so the first is the oldest and the new text
 * comes last. With A, B and C kept, adding D deletes A and stops at three. Reading a kept text
 * doesn't renew its place.
 */
function keep(documents: Map<string, string>, key: string, text: string): void {
  documents.set(key, text);
  for (const oldest of documents.keys()) {
    if (documents.size <= KEPT_DOCUMENTS) break;
    documents.delete(oldest);
  }
}
