/** Which documents a successful tool call left in the workspace, as far as its arguments and its output tell. */

type Arguments = Record<string, unknown>;

const DOC_EXT = "(?:docx|xlsx|pdf|pptx|md|csv)";
const WRITTEN_DOC_RE = /\.(?:md|txt|html?|csv|docx|xlsx|pdf|rtf)$/i;
const WHOLE_PATH = new RegExp(`^[^"'\\n]{1,300}\\.${DOC_EXT}$`, "i");
const QUOTED_PATH = new RegExp(`["']([^"'\\n]{1,300}?\\.${DOC_EXT})["']`, "gi");
const REPORTED_PATH = new RegExp(`^Wrote ([^"'\\n]{1,300}?\\.${DOC_EXT})\\b`, "gim");
const QUOTED_SPAN = /["'][^"'\n]*["']/g;
const BARE_PATH = new RegExp(`^[^\\s"']{1,300}\\.${DOC_EXT}$`, "i");
/** The matter's own material; a file there is never a product of the assistant. */
const INPUT_FOLDERS = /^(?:sources|client files|related matters|\.tolvo)\//i;

export function producedPaths(toolName: string, args: Arguments, result: unknown): string[] {
  return pathsOf(toolName, args, result).filter((path) => !isInputPath(path));
}

/** `writeFile` also writes notes and scripts: only a document counts there. */
export function producedDocuments(toolName: string, args: Arguments, result: unknown): string[] {
  const paths = producedPaths(toolName, args, result);
  return toolName === "writeFile" ? paths.filter((path) => WRITTEN_DOC_RE.test(path)) : paths;
}

/** The paths as plain words, to compare them with what the user asked for. */
export function artifactLabelFor(toolName: string, args: Arguments, result: unknown): string | undefined {
  const paths = producedPaths(toolName, args, result);
  return paths.length > 0 ? paths.map((path) => path.replace(/[/\\_.-]+/g, " ")).join(" ") : undefined;
}

function pathsOf(toolName: string, args: Arguments, result: unknown): string[] {
  if (toolName === "writeFile") return typeof args.path === "string" && args.path !== "" ? [args.path] : [];
  if (toolName !== "run" || hasFailed(result)) return [];
  const commandPaths = typeof args.command === "string" ? pathsInText(args.command) : [];
  const texts = Array.isArray(args.args) ? args.args.filter((arg) => typeof arg === "string") : [];
  const argumentPaths = texts.flatMap((arg) => (WHOLE_PATH.test(arg.trim()) ? [arg.trim()] : pathsInText(arg)));
  return [...new Set([...commandPaths, ...argumentPaths, ...reportedPaths(result)])];
}

/** The builders of papers read the names of their files from a specification, and print a line for each. */
function reportedPaths(result: unknown): string[] {
  const output = typeof result === "object" && result !== null && "stdout" in result ? result.stdout : undefined;
  return typeof output === "string" ? Array.from(output.matchAll(REPORTED_PATH), (match) => match[1] ?? "") : [];
}

/** A program that ended without an exit code was refused or killed. */
function hasFailed(result: unknown): boolean {
  if (typeof result !== "object" || result === null || !("code" in result)) return false;
  return result.code === null || (typeof result.code === "number" && result.code !== 0);
}

function pathsInText(text: string): string[] {
  const quoted = Array.from(text.matchAll(QUOTED_PATH), (match) => match[1] ?? "");
  const bare = text.replace(QUOTED_SPAN, " ").split(/\s+/);
  return [...quoted, ...bare.filter((word) => BARE_PATH.test(word))];
}

const isInputPath = (path: string) => INPUT_FOLDERS.test(path.replaceAll("\\", "/").replace(/^\.\//, ""));
