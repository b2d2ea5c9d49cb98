/** What we use of the library. Its own types bring Node's into the window, which sees the server's. */
export default class PDFDocument {
  constructor(options: { size: [number, number]; margin: number; font: Uint8Array; info?: { Title?: string } });
  registerFont(name: string, source: Uint8Array): this;
  font(name: string): this;
  fontSize(size: number): this;
  addPage(): this;
  widthOfString(text: string): number;
  text(text: string, x: number, y: number, options: { lineBreak: false; baseline: "alphabetic" }): this;
  end(): void;
  [Symbol.asyncIterator](): AsyncIterator<Uint8Array<ArrayBuffer>>;
}
