/** Papers that are kept on this computer, without a matter: how each can be shown. */
import { fileExt } from "./file-kinds";

export const IMAGE_MIME: Partial<Record<string, string>> = {
  png: "image/png",
  jpg: "image/jpeg",
  jpeg: "image/jpeg",
  webp: "image/webp",
  gif: "image/gif",
  svg: "image/svg+xml",
};
export const TEXT_EXTS = ["txt", "md", "markdown", "csv", "tsv", "json", "log", "html", "htm", "xml", "yaml", "yml"];
/** The most of a text file that is shown; "… (truncated)" ends a longer one. */
export const TEXT_CAP = 200_000;
/** Papers below it were drafted by the assistant; all others were attached. */
export const GENERATED_PREFIX = "Generated Documents/";

export type LocalFileKind = "pdf" | "image" | "heic" | "text" | "docx" | "other";

export function localFileKind(filename: string): LocalFileKind {
  const extension = fileExt(filename);
  if (extension === "pdf" || extension === "docx") return extension;
  if (IMAGE_MIME[extension]) return "image";
  if (extension === "heic" || extension === "heif") return "heic";
  return TEXT_EXTS.includes(extension) ? "text" : "other";
}
