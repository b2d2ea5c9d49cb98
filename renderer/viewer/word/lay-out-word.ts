/** Lays a Word file out as pages. Nothing that the file links to is loaded, and nothing in it runs. */
import { renderAsync } from "docx-preview";
import { cleanElement } from "./clean-markup";
import { unpackSafely } from "./unpack-safely";

export type WordLayout = { body: HTMLElement; styles: HTMLElement };

export async function layOutWord(bytes: ArrayBuffer, options: { isForPrint?: boolean } = {}): Promise<WordLayout> {
  const [body, styles] = [document.createElement("div"), document.createElement("div")];
  await renderAsync(unpackSafely(bytes), body, styles, {
    inWrapper: !options.isForPrint,
    breakPages: true,
    ignoreLastRenderedPageBreak: false,
    ignoreWidth: false,
    ignoreHeight: false,
    renderHeaders: true,
    renderFooters: true,
    // A page of the web inside the file.
    renderAltChunks: false,
    useBase64URL: options.isForPrint === true,
  });
  cleanElement(body);
  return { body, styles };
}
