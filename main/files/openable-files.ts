/** Which documents open in the system's default application; anything else is only shown in its folder. */
import { extname } from "node:path";

export const OPENABLE_DOCUMENT_EXTENSIONS: ReadonlySet<string> = new Set(
  ".pdf .doc .docx .xls .xlsx .ppt .pptx .png .jpg .jpeg .gif .webp .heic .txt .md .csv .json .rtf".split(" "),
);

export const isOpenable = (path: string) => OPENABLE_DOCUMENT_EXTENSIONS.has(extname(path).toLowerCase());
