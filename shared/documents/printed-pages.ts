/** How many pages a document has in print: what flows, such as a Word file, only has pages once it is printed. */
export const printedPages = (document: { fileType: string; pageCount?: number | undefined }): number | undefined =>
  ["pdf", "pptx", "image"].includes(document.fileType) ? document.pageCount : undefined;
