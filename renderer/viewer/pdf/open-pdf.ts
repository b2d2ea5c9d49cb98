/** How every PDF is opened, so that nothing in it runs. The library is loaded with the first one. */
import type { PDFDocumentLoadingTask } from "pdfjs-dist";

export type PdfRenderer = typeof import("pdfjs-dist/legacy/build/pdf.mjs");

let loading: Promise<PdfRenderer> | undefined;

export function loadPdfRenderer(): Promise<PdfRenderer> {
  loading ??= Promise.all([
    import("pdfjs-dist/legacy/build/pdf.mjs"),
    import("pdfjs-dist/legacy/build/pdf.worker.min.mjs?url"),
  ]).then(([pdfjs, worker]) => {
    pdfjs.GlobalWorkerOptions.workerSrc = new URL(worker.default, document.baseURI).href;
    return pdfjs;
  });
  loading.catch(() => {
    loading = undefined;
  });
  return loading;
}

/** Nothing in a document runs, and nothing is loaded for it but the library's own fonts and tables. */
export function pdfOpenParams(source: string | Uint8Array) {
  const own = (folder: string) => new URL(`pdf/${folder}/`, document.baseURI).href;
  return {
    ...(typeof source === "string" ? { url: source } : { data: source }),
    isEvalSupported: false,
    enableXfa: false,
    // The window's policy runs scripts only; the library has the same decoders as scripts.
    useWasm: false,
    wasmUrl: own("wasm"),
    cMapUrl: own("cmaps"),
    standardFontDataUrl: own("standard_fonts"),
    useSystemFonts: false,
    verbosity: 0,
  };
}

export const openPdfDocument = (pdfjs: PdfRenderer, source: string | Uint8Array): PDFDocumentLoadingTask =>
  pdfjs.getDocument(pdfOpenParams(source));
