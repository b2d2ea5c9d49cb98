import { extname } from "node:path";

/** Only these are handed to the system's default application; anything else is shown in its folder. */
export const OPENABLE_DOCUMENT_EXTENSIONS: ReadonlySet<string> = new Set(
  ".pdf .doc .docx .xls .xlsx .ppt .pptx .png .jpg .jpeg .gif .webp .heic .txt .md .csv .json .rtf".split(" "),
);

export const isOpenable = (path: string) => OPENABLE_DOCUMENT_EXTENSIONS.has(extname(path).toLowerCase());
