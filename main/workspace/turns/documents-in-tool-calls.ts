/** Which of the matter's own documents the assistant reads, told by the paths in its tool calls and search results. */
import { SOURCES_DIR, TOLVO_TEXT_DIR } from "../../../shared/workspace-paths";

const PREFIX = `${SOURCES_DIR}/`;
/**
 * A path without quotes ends at the first blank, quote or shell sign. The text folder is matched
 * along with it, so that normalizeCorpusPath can cut it off.
 */
const BARE_PATH = /(?:\.tolvo\/text\/)?sources\/[^\s"'`<>|;&()]+/g;

/** The document's path, also from the path of its text; nothing for a pattern or another place. */
export function normalizeCorpusPath(text: string): string | undefined {
  let path = text.trim().replace(/^\.\//, "");
  // The ending .txt is cut only below the text folder, where it was added to the document's own
  // name; "sources/notes.txt" keeps its ending.
  if (path.startsWith(`${TOLVO_TEXT_DIR}/`)) path = path.slice(TOLVO_TEXT_DIR.length + 1).replace(/\.txt$/, "");
  path = path.replace(/[.,:]+$/, "");
  return isCorpusPath(path) && !/[*?[]/.test(path) ? path : undefined;
}

export function corpusPathsInText(text: string): string[] {
  const found = new Set<string>();
  const take = (candidate: string) => {
    const path = normalizeCorpusPath(candidate);
    if (path) found.add(path);
    return path !== undefined;
  };
  // Quoted names are taken first and blanked out, else the search for bare paths would find
  // "sources/Ex" in 'sources/Ex 1.pdf'. A quotation that is no path stays, so that paths deeper
  // inside it are still found.
  const unquoted = text.replace(/(["'])((?:(?!\1)[^\r\n])+)\1/g, (whole, _quote, inside) =>
    take(inside) ? " " : whole,
  );
  for (const [bare] of unquoted.matchAll(BARE_PATH)) take(bare);
  return [...found];
}

export function corpusPathsInShellInput(input: unknown): string[] {
  const { command, args, input: typed } = asRecord(input);
  const texts = [command, ...(Array.isArray(args) ? args : []), typed].filter((text) => typeof text === "string");
  return texts.flatMap((text) => {
    // An argument that is a path as a whole may contain blanks, which the search in running text
    // would cut at.
    const whole = normalizeCorpusPath(text.replace(/^["']/, "").replace(/["']$/, ""));
    return whole ? [whole] : corpusPathsInText(text);
  });
}

export function corpusPathsInSearchResult(result: unknown): string[] {
  const { matches } = asRecord(result);
  return Array.isArray(matches) ? matches.map((match) => asRecord(match).file).filter(isCorpusPath) : [];
}

/** The documents that a tool call is about to read. */
export function corpusPathsOfCall(toolName: string, input: unknown): string[] {
  const { path, paths } = asRecord(input);
  switch (toolName) {
    case "readDocument":
    case "viewDocument":
    case "viewVideo":
    case "readFile":
      return [path].filter(isCorpusPath);
    case "materializeDocuments":
      return Array.isArray(paths) ? paths.filter(isCorpusPath) : [];
    case "run":
      return corpusPathsInShellInput(input);
    default:
      return [];
  }
}

/**
 * The length rules out the bare folder, which names no document.
 */
const isCorpusPath = (path: unknown): path is string =>
  typeof path === "string" && path.startsWith(PREFIX) && path.length > PREFIX.length;
/**
 * Null, text or a number becomes an empty record, so callers can take fields from any input
 * without a check.
 */
const asRecord = (value: unknown): Record<string, unknown> => (value && typeof value === "object" ? { ...value } : {});
