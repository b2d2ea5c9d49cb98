/** Which documents open in the system's default application; anything else is only shown in its folder. */
import { extname } from "node:path";
import { isLink } from "../workspace/safe-paths";

export const OPENABLE_DOCUMENT_EXTENSIONS: ReadonlySet<string> = new Set(
  ".pdf .doc .docx .xls .xlsx .ppt .pptx .png .jpg .jpeg .gif .webp .heic .txt .md .csv .json .rtf".split(" "),
);

/** A link's name says nothing of what it leads to, which the system might start as a program. */
export const isOpenable = (path: string) =>
  OPENABLE_DOCUMENT_EXTENSIONS.has(extname(path).toLowerCase()) && !isLink(path);
