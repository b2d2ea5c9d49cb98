/** Opens PDFs and Word files as the viewer does, and with the bare libraries. */
import { renderAsync } from "docx-preview";
import { createRoot } from "react-dom/client";
import { loadPdfRenderer, openPdfDocument } from "../../renderer/viewer/pdf/open-pdf";
import { PdfCanvasRender } from "../../renderer/viewer/pdf/pdf-canvas-render";
import { DocxPreviewRender } from "../../renderer/viewer/word/docx-preview-render";
import "./chat.css";

const frame = () => new Promise<number>(requestAnimationFrame);

/** A pane as wide as the application's, and how long it takes until `isThere`. */
async function show(draw: (pane: HTMLElement) => unknown, isThere: (pane: HTMLElement) => boolean): Promise<number> {
  const pane = document.createElement("div");
  pane.className = "tolvo-tokens flex h-[800px] w-[640px] flex-col";
  document.body.replaceChildren(pane);
  const start = performance.now();
  await draw(pane);
  while (!isThere(pane)) await frame();
  // A frame begins before its page is laid out and painted, so that has happened when the next one begins.
  await frame();
  await frame();
  return performance.now() - start;
}

async function drawBarePage(pane: HTMLElement, file: string): Promise<void> {
  const pdf = await openPdfDocument(await loadPdfRenderer(), file).promise;
  const page = await pdf.getPage(1);
  const scale = (pane.clientWidth * devicePixelRatio * 1.4) / page.getViewport({ scale: 1 }).width;
  const viewport = page.getViewport({ scale });
  const canvas = Object.assign(document.createElement("canvas"), { width: viewport.width, height: viewport.height });
  await page.render({ canvas, viewport }).promise;
  pane.append(canvas);
}

globalThis.viewer = {
  async openPdf(file, bare) {
    await loadPdfRenderer();
    return bare
      ? show(
          (pane) => drawBarePage(pane, file),
          () => true,
        )
      : show(
          (pane) => createRoot(pane).render(<PdfCanvasRender src={file} filename={file} />),
          (pane) => pane.querySelector("[aria-busy=false]") !== null,
        );
  },
  async openWord(file, bare) {
    return bare
      ? show(
          async (pane) => renderAsync(await (await fetch(file)).arrayBuffer(), pane),
          () => true,
        )
      : show(
          (pane) => createRoot(pane).render(<DocxPreviewRender src={file} />),
          (pane) => Boolean(pane.querySelector(".tl-docx-host")?.shadowRoot?.querySelector("section")),
        );
  },
  async scroll() {
    const scroller = document.querySelector(".tl-pdf-scroll") as HTMLElement;
    const frames: number[] = [];
    let last = await frame();
    while (scroller.scrollTop + scroller.clientHeight < scroller.scrollHeight - 2) {
      scroller.scrollTop += 240;
      const now = await frame();
      frames.push(now - last);
      last = now;
    }
    const canvases = [...document.querySelectorAll("canvas")];
    return { frames, megabytes: canvases.reduce((sum, { width, height }) => sum + width * height * 4, 0) / 1e6 };
  },
};
