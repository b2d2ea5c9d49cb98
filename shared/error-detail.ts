/**
 * What may leave the machine about a failure: its class, a few identifiers and one scrubbed line.
 * Paths, addresses, tokens, document text and the file names that the caller knows never do.
 */
import { isRecord } from "./is-record";
import { type ErrorReportOptions, errName, messageOf } from "./reports";
import { shorten } from "./text/cut-text";

type ErrorReport = { reason: string; tags: Record<string, string> };

/** The longest line `errorDetail` gives, in UTF-16 units. */
const MAX = 160;
const IDENT = /^[A-Za-z][\w.:-]{1,39}$/;
const MIN_HIDDEN_TEXT_CHARS = 3;

export function errorReport(error: unknown, { message = false, redact }: ErrorReportOptions = {}): ErrorReport {
  const tags = Object.fromEntries(Object.entries(errorTags(error)).map(([name, value]) => [`err_${name}`, value]));
  const detail = message ? errorDetail(error, redact) : "";
  if (detail) tags.err_msg = detail;
  return { reason: errName(error), tags };
}

/** The text under which a report is sent: the place, a short reason, and ids when there are any. */
export function reportLine(area: string, reason: string, ids?: Record<string, unknown>): string {
  return `[${area}] ${reason}${ids ? ` ${JSON.stringify(ids)}` : ""}`;
}

/** The identifiers an error carries: `code`, `syscall`, `status` and `backendCode`, each only when well formed. */
function errorTags(error: unknown): Record<string, string> {
  if (!isRecord(error)) return {};
  const data = error.data;
  const found = {
    code: Number.isFinite(error.code) ? String(error.code) : identifier(error.code),
    syscall: identifier(error.syscall),
    status: httpStatus(error),
    backendCode: identifier(isRecord(data) ? data.code : data),
  };
  return Object.fromEntries(Object.entries(found).filter((entry): entry is [string, string] => entry[1] !== undefined));
}

/** One line that says what went wrong and nothing about whom or what it concerns. */
export function errorDetail(error: unknown, redact: string[] = []): string {
  let text = shortenMediaFailure(messageOf(error));
  const hidden = redact.filter((name) => name.trim().length >= MIN_HIDDEN_TEXT_CHARS);
  for (const name of hidden.sort((a, b) => b.length - a.length)) text = text.replaceAll(name, "<file>");
  for (const [pattern, replacement] of SCRUBBED) text = text.replace(pattern, replacement);
  text = text.trim();
  return shorten(text, MAX - 1);
}

/** Also where other disks and the office's file server are mounted. */
const ROOTS = String.raw`[A-Za-z]:\\|\\\\\w|\/(?:Users|home|private|var|tmp|Volumes|System\/Volumes|mnt|media|run|srv)\/`;

/** Applied in this order: a token is named as one before the rule for long runs takes it. */
const SCRUBBED: [RegExp, string][] = [
  [/^([^"]*)"[\s\S]*"(?:\.\.\.)? is not valid JSON/, '$1"<text>" is not valid JSON'],
  [/eyJ[\w-]{8,}(?:\.[\w-]+){1,2}/g, "<token>"],
  [/"[^"]{41,}"/g, '"<text>"'],
  [/https?:\/\/\S+/gi, "<url>"],
  // An apostrophe inside a name does not end the path: the closing quote has no letter after it.
  [new RegExp(String.raw`(["'])(?:${ROOTS})(?:(?!\1(?!\w)).)*\1`, "g"), "$1<path>$1"],
  // Nobody can tell where a path without quotation marks ends: folders have blanks in their names, and clients.
  [new RegExp(String.raw`(?<!\w)(?:${ROOTS}).*`, "g"), "<path>"],
  // After the paths: of one with blanks it would take the beginning, by which a path is known.
  [/[\w+/=-]{32,}/g, "<redacted>"],
  [/\s+/g, " "],
];

/** The tools' whole output follows the colon; only its last line says what failed. */
function shortenMediaFailure(text: string): string {
  const match = /^(ffmpeg|ffprobe)(?:\.exe)? exited (-?\d+|null):([\s\S]*)$/i.exec(text.trim());
  if (!match) return text;
  const [, tool, code, output = ""] = match;
  const lines = output.split("\n").flatMap((line) => line.trim() || []);
  return [`${tool} exited ${code}`, ...lines.slice(-1)].join(": ");
}

function httpStatus(error: Record<string, unknown>): string | undefined {
  const isStatus = (value: unknown): value is number => typeof value === "number" && value >= 100 && value <= 599;
  const field = [error.status, error.statusCode].find(isStatus);
  if (field !== undefined) return String(field);
  const match = /\((\d{3})\)|returned (\d{3})\b|status (\d{3})\b/i.exec(String(error.message ?? ""));
  const digits = match?.[1] ?? match?.[2] ?? match?.[3];
  return isStatus(Number(digits)) ? digits : undefined;
}

function identifier(value: unknown): string | undefined {
  return typeof value === "string" && IDENT.test(value) ? value : undefined;
}
