/** A Word file as one page of HTML that can be printed without loading anything. */
import { layOutWord } from "./lay-out-word";
import { cleanHtml } from "./remove-what-loads-or-runs";

type PrintGeometry = {
  width?: string | undefined;
  height?: string | undefined;
  top?: string | undefined;
  bottom?: string | undefined;
};

const POLICY = "default-src 'none'; img-src data:; font-src data:; style-src 'unsafe-inline'";

export async function docxToPrintHtml(bytes: ArrayBuffer | Uint8Array<ArrayBuffer>): Promise<string> {
  const buffer = bytes instanceof Uint8Array ? bytes.slice().buffer : bytes;
  const { body, styles } = await layOutWord(buffer, { isForPrint: true });
  const page = body.querySelector("section")?.style;
  return buildPrintHtml(Array.from(styles.children, styleMarkup).join("\n"), cleanHtml(body.innerHTML), {
    width: page?.width,
    height: page?.minHeight,
    top: page?.paddingTop,
    bottom: page?.paddingBottom,
  });
}

/** Names of the file's typefaces stand in its styles, and must not end them: what follows would be read as markup. */
const styleMarkup = ({ textContent }: Element) => `<style>${(textContent ?? "").replaceAll("<", "\\3c ")}</style>`;

export function buildPrintHtml(styles: string, body: string, page: PrintGeometry): string {
  const [width, height] = [cssLength(page.width), cssLength(page.height)];
  const size = width && height ? `${width} ${height}` : "letter";
  const margin = `${cssLength(page.top) ?? "72pt"} 0 ${cssLength(page.bottom) ?? "72pt"} 0`;
  return [
    "<!doctype html>",
    "<html><head>",
    '<meta charset="utf-8">',
    `<meta http-equiv="Content-Security-Policy" content="${POLICY}">`,
    styles,
    `<style>
@page { size: ${size}; margin: ${margin}; }
html, body { margin: 0; padding: 0; background: #fff; }
section.docx { margin: 0 !important; box-shadow: none !important; padding-top: 0 !important; padding-bottom: 0 !important; min-height: 0 !important; break-after: page; }
section.docx:last-of-type { break-after: auto; }
section.docx > header { margin-top: 0 !important; min-height: 0 !important; }
section.docx > footer { margin-bottom: 0 !important; min-height: 0 !important; }
</style>`,
    "</head><body>",
    body,
    "</body></html>",
  ].join("\n");
}

/** Sizes go into a style sheet, so they must be nothing else. */
export function cssLength(value: string | undefined): string | undefined {
  const length = value?.trim();
  return length && /^\d+(?:\.\d+)?(?:pt|px|in|cm|mm)$/.test(length) ? length : undefined;
}
