/** What we use of the library. Its own types need Node's, which the window, that sees the server's, does without. */
declare const mammoth: {
  convertToHtml(
    input: { buffer: Uint8Array },
    options: {
      styleMap: string[];
      includeEmbeddedStyleMap: false;
      externalFileAccess: false;
      convertImage(): Promise<[]>;
    },
  ): Promise<{ value: string; messages: { message: string }[] }>;
};
export default mammoth;
