/** How the texts of a matter are searched with ripgrep: where it looks, and how its hits are read. */
import { execFile } from "node:child_process";
import { existsSync } from "node:fs";
import type { ReportCaught } from "../../shared/reports";
import { TOLVO_RENDER_DIR, TOLVO_TEXT_DIR } from "../../shared/workspace-paths";

export const SNIPPET_CHARS = 400;
const MAX_LIST_BYTES = 32 * 1024 ** 2;
const MIRROR_PREFIX = `${TOLVO_TEXT_DIR}/`;

export type SearchHit = {
  file: string;
  line: number;
  text: string;
  /** Only for long lines: where the match begins, and how long the line is. */
  column?: number;
  lineChars?: number;
};
export type FoundHit = SearchHit & { fromMirror: boolean };

let rgPath: { value: string | undefined } | undefined;

/** The ripgrep that start-up found, or nothing; then the one on the system's search path serves. */
export function bundledRgPath(): string | undefined {
  const configured = process.env.TOLVO_RIPGREP_PATH;
  rgPath ??= { value: configured && existsSync(configured) ? configured : undefined };
  return rgPath.value;
}

export function rgSearchArgs(
  { query, glob, ignoreCase }: { query: string; glob?: string; ignoreCase?: boolean },
  cap: number,
): string[] {
  return [
    // The text of every document lies in a hidden folder; its page renders are no text.
    "--json",
    "--no-config",
    "--no-ignore",
    "--hidden",
    "--glob",
    `!${TOLVO_RENDER_DIR}/**`,
    // One more than wanted, so that a file cut at the cap is known to be cut.
    "--max-count",
    String(cap + 1),
    ...(ignoreCase ? ["--ignore-case"] : []),
    ...globArgs(glob),
    // After "--" a query that begins with a dash is no option.
    "--",
    asPrinted(query),
    ".",
  ];
}

const globArgs = (glob: string | undefined): string[] =>
  glob ? documentGlobs(glob).flatMap((pattern) => ["--iglob", pattern]) : [];

/** The visible files that the glob means, sorted; none when ripgrep can't say, as the search will. */
export function listFilesIn(rgPath: string, root: string, glob?: string): Promise<string[]> {
  const args = ["--files", "--no-config", "--no-ignore", ...globArgs(glob), "."];
  return new Promise((resolve) => {
    execFile(rgPath, args, { cwd: root, maxBuffer: MAX_LIST_BYTES }, (_, output) =>
      resolve(
        output
          .split("\n")
          .filter(Boolean)
          .map((line) => hitPath(line).file)
          .sort(),
      ),
    );
  });
}

/** Word prints other quotation marks than a keyboard has, and lawyers keep "§ 5" on one line. */
const ALIKE = ["'‘’", '"“”', " \u00a0"];

function asPrinted(query: string): string {
  // A set of characters in brackets means what it says.
  return query.replace(/\\[\s\S]|\[(?:\\[\s\S]|[^\]\\])*\]|['‘’"“” \u00a0]/g, (piece) => {
    const character = piece.replace(/^\\/, "");
    const alike = ALIKE.find((characters) => characters.includes(character));
    return alike ? `[${alike}]` : piece;
  });
}

/** A glob on document paths also selects the texts that stand for the documents, and a folder all that is in it. */
function documentGlobs(glob: string): string[] {
  if (glob.startsWith(".tolvo")) return [glob];
  const [, not = "", given = ""] = /^(!?)(?:\.?\/)*(?:\.$)?(.*?)\/*$/s.exec(glob) ?? [];
  // Names hold brackets too: "[EXTERNAL] Re lease.eml".
  const spellings = new Set([given, given.replace(/[[\]{}]/g, "[$&]")]);
  return [...spellings]
    .flatMap((path) => [
      path,
      `${path}/**`,
      `${MIRROR_PREFIX}${path}/**`,
      ...(path.includes("/") ? [MIRROR_PREFIX + path, `${MIRROR_PREFIX}${path}.txt`] : [`**/${path}.txt`]),
    ])
    .map((path) => not + path);
}

type RgText = { text?: string; bytes?: string };
type RgMatch = {
  path?: RgText;
  lines?: RgText;
  line_number?: number;
  submatches?: { start?: number; end?: number }[];
};

export function hitFromRgMatch({ path, lines, line_number: line, submatches }: RgMatch): FoundHit | undefined {
  if (typeof line !== "number" || !Number.isFinite(line)) return undefined;
  const { file, fromMirror } = hitPath(decoded(path));
  const text = decoded(lines).replace(/\r?\n$/, "");
  const match = submatches?.[0];
  if (text.length <= SNIPPET_CHARS || !match) return { file, line, text: snippet(text, 0, 0), fromMirror };
  // ripgrep counts bytes, the tools count characters.
  const bytes = Buffer.from(text);
  const charsBefore = (byte: number) => bytes.subarray(0, byte).toString().length;
  const start = charsBefore(match.start ?? 0);
  const end = charsBefore(match.end ?? match.start ?? 0);
  return { file, line, text: snippet(text, start, end), column: start + 1, lineChars: text.length, fromMirror };
}

/** The document behind a path in ripgrep's output. */
export function hitPath(raw: string): { file: string; fromMirror: boolean } {
  const path = raw.replace(/^\.[\\/]/, "").replaceAll("\\", "/");
  if (!path.startsWith(MIRROR_PREFIX)) return { file: path, fromMirror: false };
  return { file: path.slice(MIRROR_PREFIX.length).replace(/\.txt$/, ""), fromMirror: true };
}

/** Drops the lines of a mirror that the file itself has as well. An e-mail, for one, shows its words only there. */
export function dedupeMirrorHits(hits: FoundHit[]): SearchHit[] {
  const lineOf = ({ file, text }: FoundHit) => `${file}\n${text.trim()}`;
  const direct = new Set(hits.filter((hit) => !hit.fromMirror).map(lineOf));
  return hits.filter((hit) => !hit.fromMirror || !direct.has(lineOf(hit))).map(({ fromMirror: _, ...hit }) => hit);
}

const MATCH_HEAD = '{"type":"match","data":{"path":{"text":';

/** The document of a match whose line is too long to be read whole. */
export function pathFromEventHead(head: string, reportCaught: ReportCaught): string | undefined {
  if (!head.startsWith(MATCH_HEAD)) return undefined;
  const path = /^"(?:[^"\\]|\\.)*"/.exec(head.slice(MATCH_HEAD.length))?.[0];
  if (!path) return undefined;
  try {
    return hitPath(JSON.parse(path)).file;
  } catch (error) {
    reportCaught("tool-search", `long-line-path:${(error as Error).name}`);
    return undefined;
  }
}

export function classifyRgError(stderr: string): "regex" | "path" | "other" {
  const text = stderr.toLowerCase();
  if (/regex parse error|error parsing|unclosed|invalid (regex|pattern)|repetition quantifier/.test(text))
    return "regex";
  return /no such file|not found|is a directory|permission denied|io error/.test(text) ? "path" : "other";
}

/** About 400 characters around the match, with a "…" at each side where the line was cut. */
function snippet(line: string, start: number, end: number): string {
  if (line.length <= SNIPPET_CHARS) return line;
  const around = Math.max(0, SNIPPET_CHARS - (end - start));
  const from = Math.max(0, Math.min(start - Math.floor(around / 2), line.length - SNIPPET_CHARS));
  const to = Math.min(line.length, from + SNIPPET_CHARS);
  return `${from > 0 ? "…" : ""}${line.slice(from, to)}${to < line.length ? "…" : ""}`;
}

const decoded = (value: RgText | undefined) => value?.text ?? Buffer.from(value?.bytes ?? "", "base64").toString();
