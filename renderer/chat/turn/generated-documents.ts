/** Which documents a finished step wrote, read from what the step said about them. */
import { foldSegment } from "../../../shared/disk-file-names";

const FOLDER = "Generated Documents";
const NAMED_PATH = /Generated Documents[/\\]([^\r\n"`]+?\.(?:docx|doc|pdf|xlsx|md|csv|txt))(?=$|[\s"'`,;:\]])/gi;
const DOCUMENT = /\.(?:docx|doc|pdf|xlsx|md|csv|txt)$/i;
/** Of a file that was cut into hundreds of exhibits the chat shows those that the program names. */
const MOST_UNNAMED = 20;
const WRITING_VERB = /\b(?:wrote|writing|written|saved|updated|revised|regenerated|generated|created)\b/i;

export function detectGeneratedDocPaths(
  step: { toolName: string; label: string },
  result: unknown,
  input: unknown,
): string[] {
  // Its line says where it wrote. What it wrote may name any paper: others are built from such files.
  if (step.toolName === "writeFile") return unique(generatedPathsIn(step.label));
  if (step.toolName !== "run" || !runSucceeded(result)) return [];
  const papers = papersOf(result)?.filter((path) => DOCUMENT.test(path));
  // A script that corrects a paper in its place may say nothing of it, and one that names a paper may only have read it.
  if (papers && papers.length <= MOST_UNNAMED) return papers;
  const output = asText((result as { stdout?: unknown }).stdout);
  // The folder's own name holds "Generated", which says nothing about what this program did.
  if (!WRITING_VERB.test(output.replace(new RegExp(FOLDER, "gi"), ""))) return [];
  const fromOutput = unique(generatedPathsIn(output));
  const named = fromOutput.length > 0 ? fromOutput : generatedPathsIn(plainInput(input)).slice(-1);
  return named.filter(writtenBy(result));
}

/** What the turn has written up to the end of a step, where that is told. */
function papersOf(result: unknown): string[] | undefined {
  const { papers } = (result ?? {}) as { papers?: unknown };
  return Array.isArray(papers) ? papers.map(String) : undefined;
}

/** Whether a paper of the turn lies there after a step; a step that says nothing of that is believed. */
export function writtenBy(result: unknown): (path: string) => boolean {
  const papers = papersOf(result);
  if (!papers) return () => true;
  const written = new Set(papers.map(foldSegment));
  return (path) => written.has(foldSegment(path));
}

/** Every generated document that a text names, as a path from the matter's folder. */
export function generatedPathsIn(text: string): string[] {
  return [...text.matchAll(NAMED_PATH)].map((match) => `${FOLDER}/${(match[1] ?? "").trim()}`);
}

export function asText(value: unknown): string {
  if (value === undefined || value === null) return "";
  return typeof value === "string" ? value : (JSON.stringify(value) ?? "");
}

function runSucceeded(result: unknown): boolean {
  if (typeof result !== "object" || result === null) return false;
  const { code } = result as { code?: unknown };
  return code === undefined || code === 0;
}

/** JSON escapes quotes, line breaks and backslashes, which are what ends or parts a path. */
function plainInput(input: unknown): string {
  const escapes: Record<string, string> = { n: "\n", r: "\r", t: "\t" };
  return asText(input).replace(/\\(["\\nrt])/g, (_, escaped: string) => escapes[escaped] ?? escaped);
}

const unique = (paths: string[]): string[] => [...new Set(paths)];
