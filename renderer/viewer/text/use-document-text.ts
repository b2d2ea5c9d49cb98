/*
 * Three hooks read a document's words: a text file through its download address, a transcript in
 * windows of pages, and a check of a quote against the extracted pages. Each stores its result
 * together with the address or key it was loaded for and returns undefined when that no longer
 * matches, so a change of document doesn't show the old text even in the render before the effect
 * runs. The cleanup of each effect sets isStale, which drops answers that come too late.
 */
import { useConvex } from "convex/react";
import { useEffect, useState } from "react";
import { api } from "../../../backend/_generated/api";
import { errKind, errName, reportCaught } from "../../kit";
import type { DocumentId, DocumentRecord } from "../document-record";
import { useDownloadUrl } from "../use-download-url";
import { checkQuote, type QuoteCheck, withAttachment } from "./check-quote";
import { decodeText } from "./decode-text";

/** The words of a text file; undefined while they load, null when they can't be had. */
export function useDocumentText(documentId: DocumentId): string | null | undefined {
  const { url } = useDownloadUrl(documentId);
  const [loaded, setLoaded] = useState<{ url: string; text: string | null }>();
  useEffect(() => {
    if (!url) return;
    let isStale = false;
    const load = async () => {
      try {
        return decodeText(await (await fetch(url)).arrayBuffer());
      } catch (error) {
        // A failure is kept as null for this address, which ends the loading state.
        reportCaught("doc-text", errName(error), { documentId });
        return null;
      }
    };
    void load().then((text) => isStale || setLoaded({ url, text }));
    return () => {
      isStale = true;
    };
  }, [url, documentId]);
  if (url === null) return null;
  return loaded && loaded.url === url ? loaded.text : undefined;
}

const WINDOW = 40;
/**
 * Together with WINDOW this bounds the reading: 12 × 40 = 480 pages at most.
 */
const MAX_WINDOWS = 12;

/** The whole transcript of a recording; it is read again when the recording's status changes. */
export function useTranscriptText(documentId: DocumentId, status: DocumentRecord["status"]): string | null | undefined {
  const convex = useConvex();
  const [loaded, setLoaded] = useState<{ key: string; text: string | null }>();
  // The query doesn't take the status; it is in the key only so that a change of it starts the
  // reading again.
  const key = `${documentId} ${status}`;
  useEffect(() => {
    let isStale = false;
    const load = async () => {
      let text = "";
      let startPage = 1;
      for (let window = 0; window < MAX_WINDOWS; window++) {
        const pages = await convex.query(api.documents.getExtractedPages, { documentId, startPage, limit: WINDOW });
        const last = pages?.at(-1);
        if (!last) break;
        text += `${pages.map((page) => page.text ?? "").join("\n")}\n`;
        // A window that isn't full is the last. 95 pages come as 40, 40 and 15; exactly 80 need a
        // third request, which comes back empty and ends the loop above.
        if (pages.length < WINDOW) break;
        // Goes on from the last page number, not from a count, so gaps in the numbering don't make
        // pages come twice.
        startPage = last.pageNumber + 1;
      }
      return text.trimEnd();
    };
    load()
      .catch((error) => {
        reportCaught("doc-text", errKind(error), { documentId });
        return null;
      })
      .then((text) => isStale || setLoaded({ key, text }));
    return () => {
      isStale = true;
    };
  }, [convex, documentId, key]);
  return loaded?.key === key ? loaded.text : undefined;
}

/** Whether the quoted words stand in what was read from the document; undefined while that is looked up. */
export function useQuoteCheck(
  { _id: documentId, status, fileType }: Pick<DocumentRecord, "_id" | "status" | "fileType">,
  quote: string | undefined,
  page: number | undefined,
): QuoteCheck | undefined {
  const convex = useConvex();
  const [checked, setChecked] = useState<{ key: string; check: QuoteCheck }>();
  // Inside an array undefined is written as null, so a missing page or quote still gives a stable
  // key.
  const key = JSON.stringify([documentId, status, quote, page]);
  const isMail = fileType === "eml" || fileType === "msg";
  useEffect(() => {
    if (!quote) return;
    let isStale = false;
    // Once the effect is stale, further reads get an empty list without a request, so a lookup
    // under way can run out cheaply.
    const readPages = (startPage: number, limit: number) =>
      isStale ? Promise.resolve([]) : convex.query(api.documents.getExtractedPages, { documentId, startPage, limit });
    const lookUp = async () => {
      const found = await checkQuote(readPages, quote, page);
      return isMail ? withAttachment(readPages, found) : found;
    };
    lookUp().then(
      (check) => isStale || setChecked({ key, check }),
      (error) => {
        reportCaught("quote-check", errKind(error), { documentId });
        // Without this a failed lookup would stay undefined and look as if it were still going on.
        if (!isStale) setChecked({ key, check: { state: "unread" } });
      },
    );
    return () => {
      isStale = true;
    };
  }, [convex, documentId, isMail, quote, page, key]);
  return checked?.key === key ? checked.check : undefined;
}
