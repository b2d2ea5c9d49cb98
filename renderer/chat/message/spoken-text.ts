/** Replies are written for the screen; here is how their pieces sound when they are read aloud. */
import { baseName } from "../../../shared/file-names";

const KINDS: Record<string, string[]> = {
  "Word document": ["docx", "doc", "rtf", "odt"],
  PDF: ["pdf"],
  spreadsheet: ["xlsx", "xls", "csv"],
  "slide deck": ["pptx", "ppt"],
  "text file": ["txt", "md"],
  email: ["eml", "msg"],
  image: ["jpg", "jpeg", "png", "heic", "gif", "tif", "tiff"],
  recording: ["mp3", "m4a", "wav"],
  video: ["mp4", "mov"],
};

/** The spoken kind of a file, by its extension in lower case. */
export const FILE_KINDS: ReadonlyMap<string, string> = new Map(
  Object.entries(KINDS).flatMap(([kind, extensions]) => extensions.map((extension) => [extension, kind])),
);

const LOWER = [...FILE_KINDS.keys()].join("|");
const EXT = `(${LOWER}|${LOWER.toUpperCase()})(?!\\w)`;
const NAME_WORD = "(?:[A-Z0-9][\\w&,'()-]*|-)";
/** No name has more words; without the limit a text in capitals would be searched over and over. */
const NAME_WORDS = `${NAME_WORD}(?: ${NAME_WORD}){0,15}`;
const FILE_IN_CODE = new RegExp(`\`([^\`\\n]+?)\\.(${LOWER}|${LOWER.toUpperCase()})\`(?!\\w)`, "g");
const SMALL_NAME = "[\\w&,'()-]+";
const FILE_IN_TEXT = new RegExp(
  `((?:${NAME_WORDS}/){0,8}${NAME_WORDS}|(?:${NAME_WORDS}/){1,8}${SMALL_NAME})\\.${EXT}`,
  "g",
);
/** Of a name in small letters without a folder nobody knows where it begins: its kind follows it. */
const SMALL_FILE_IN_TEXT = new RegExp(`(${SMALL_NAME})\\.${EXT}`, "g");

const kindOf = (extension: string): string => FILE_KINDS.get(extension.toLowerCase()) ?? "file";

/** "the Word document Motion to Dismiss" */
export const spokenFile = (path: string, extension: string): string =>
  `the ${kindOf(extension)} ${spokenName(path).replace(/^(?:the|an?) /i, "")}`.trim();

const spokenName = (path: string): string =>
  baseName(path)
    .replace(/_+/g, " ")
    .replace(/(?<=\w)-(?=\w)/g, " ")
    .replace(/\s+-\s+/g, ", ")
    .replace(/\s+/g, " ")
    .trim();

export function speakFiles(text: string): string {
  return text
    .replace(FILE_IN_CODE, (_, path: string, extension: string) => spokenFile(path, extension))
    .replace(FILE_IN_TEXT, (_, path: string, extension: string) => spokenFile(path, extension))
    .replace(SMALL_FILE_IN_TEXT, (_, name: string, extension: string) => `${spokenName(name)} ${kindOf(extension)}`)
    .replace(/\b(?:the|an?) the /gi, "the ");
}

const SENTENCE = /(?:[^.!?\n]|[.!?](?![.!?]*["'”’)\]]*(?:\s|$)))+(?:[.!?]+["'”’)\]]*|\n|$)/g;

/** A full stop ends a sentence only before a blank, a closing mark or the end: "$1.5 million" stays whole. */
export const sentences = (text: string): string[] =>
  (text.match(SENTENCE) ?? []).map((sentence) => sentence.trim()).filter(Boolean);

/** What of a closing text is still to be read, when its beginning was read while it grew. */
export function unsaidClosing(closing: string, said: string): string {
  const [whole, before] = [closing.trim(), said.trim()];
  return before && whole.startsWith(before) ? whole.slice(before.length).trim() : whole;
}
