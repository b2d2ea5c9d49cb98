/**
 * The one way by which an authority that was found after a turn comes into a paper: the host checks it and writes it in
 * the place of its placeholder, there and in the build file, from which the next revision is made.
 */
import { readFile, stat } from "node:fs/promises";
import { join } from "node:path";
import { z } from "zod";
import { TOLVO_BUILD_DIR } from "../../../shared/workspace-paths";
import { expectedToolFailure } from "../../agent/failure-marks";
import { buildTool } from "../../agent/tool";
import { type Fragment, replaceInWordFile } from "../../legal/word/replace-words";
import { listFilesRel } from "../../workspace/files-on-disk";
import { writeFileInRoot } from "../../workspace/safe-paths";
import type { AuthorityCheck } from "./authority-check";

export type Filled = { placeholder: string; citation: string };

const PROMPT = `Put a verified authority in the place of one placeholder of the deliverable. This is the only way to change it. The host verifies the citation, looks for your words in the authority's own text, and has a reviewer decide whether they bear out the sentence; when one of these fails, the placeholder stays and you are told why.`;

const MAX_BUILD_FILE_BYTES = 4 * 1024 ** 2;
const PLACEHOLDER = /^\[(?:authority needed|cite|citation)\b/i;

export const createFillPlaceholderTool = ({
  root,
  path,
  check,
  begin,
  onFilled,
}: {
  root: string;
  /** Of the deliverable, in the workspace. */
  path: string;
  check: AuthorityCheck;
  /** Before a change that counts as the assistant's own; nothing where a person has changed the paper. */
  begin: () => Promise<(() => Promise<void>) | undefined>;
  onFilled: (filled: Filled) => void;
}) =>
  buildTool({
    name: "fillPlaceholder",
    userFacingName: () => "Filling in an authority",
    isReadOnly: false,
    isConcurrencySafe: false,
    timeout: 120_000,
    prompt: () => PROMPT,
    inputSchema: () =>
      z.object({
        placeholder: z.string().regex(PLACEHOLDER).describe("The placeholder as it stands in the paper, from its ["),
        citation: z
          .string()
          .min(5)
          .max(400)
          .describe(
            "The whole citation, a case's name in *asterisks*, with the page that holds the support if its text marks the pages",
          ),
        support: z
          .string()
          .min(20)
          .max(1500)
          .describe("Words copied from the opinion or the section that state the rule"),
      }),
    async *call({ placeholder, citation, support }) {
      yield { type: "citations", stage: "verifying" };
      const find = placeholderFinder(placeholder);
      const bytes = await readFile(join(root, path));
      const fragments = toFragments(citation);
      let filled: (Filled & { paragraph: string }) | undefined;
      const news = replaceIn(path, bytes, fragments, (text) => {
        const range = find(text);
        if (range && !filled) {
          const paragraph = `${text.slice(0, range.start)}[HERE]${text.slice(range.end)}`;
          filled = { placeholder: text.slice(range.start, range.end), citation, paragraph };
        }
        return range;
      });
      if (!news || !filled) throw expectedToolFailure("The deliverable holds no such placeholder.");
      const plain = fragments.map(({ text }) => text).join("");
      const reason = await check({ citation: plain, support, paragraph: filled.paragraph });
      if (reason) throw expectedToolFailure(`The placeholder stays. ${reason}`);

      const end = await begin();
      // Whoever has corrected the paper meanwhile goes on with it.
      if (!end || !bytes.equals(await readFile(join(root, path)))) {
        await end?.();
        throw expectedToolFailure("Somebody has changed the deliverable and goes on with it. Leave it, and finish.");
      }
      try {
        await writeFileInRoot(root, path, news);
        await carryIntoBuildFiles(root, filled.placeholder, citation, plain);
      } finally {
        await end();
      }
      onFilled({ placeholder: filled.placeholder, citation: plain });
      return { filled: true };
    },
  });

type Range = { start: number; end: number };

/** What the scan reports of a long placeholder is only its beginning. */
function placeholderFinder(placeholder: string): (text: string) => Range | undefined {
  const beginning = placeholder.replace(/\s*…?\]?$/, "");
  return (text) => {
    const start = text.indexOf(beginning);
    const close = start < 0 ? -1 : text.indexOf("]", start);
    return close < 0 ? undefined : { start, end: close + 1 };
  };
}

function toFragments(citation: string): Fragment[] {
  return citation.split(/(\*[^*]+\*)/).flatMap((part) => {
    if (part === "") return [];
    return /^\*.+\*$/.test(part) ? { text: part.slice(1, -1), italic: true } : { text: part };
  });
}

function replaceIn(
  path: string,
  bytes: Buffer,
  fragments: readonly Fragment[],
  find: (text: string) => Range | undefined,
): Buffer | undefined {
  if (/\.docx$/i.test(path)) return replaceInWordFile(bytes, find, fragments);
  const lines = bytes.toString("utf8").split("\n");
  const marked = /\.md$/i.test(path);
  const news = fragments.map(({ text, italic }) => (italic && marked ? `*${text}*` : text)).join("");
  for (const [index, line] of lines.entries()) {
    const range = find(line);
    if (!range) continue;
    lines[index] = line.slice(0, range.start) + news + line.slice(range.end);
    return Buffer.from(lines.join("\n"));
  }
  return undefined;
}

/** Built again from an older build file, the paper would lose the authority, or its builder take it for somebody's edit. */
async function carryIntoBuildFiles(root: string, placeholder: string, marked: string, plain: string): Promise<void> {
  const asWritten = new RegExp(
    Array.from(placeholder, (letter) => {
      if (/["“”]/.test(letter)) return '(?:\\\\"|["“”])';
      if (/['‘’]/.test(letter)) return "['‘’]";
      return /\s/.test(letter) ? "\\s+" : letter.replace(/[\\^$.*+?()[\]{}|]/g, "\\$&");
    }).join(""),
  );
  for (const name of listFilesRel(join(root, TOLVO_BUILD_DIR), () => undefined)) {
    const path = `${TOLVO_BUILD_DIR}/${name}`;
    if (!/\.(?:json|py|md|txt)$/i.test(name) || (await stat(join(root, path))).size > MAX_BUILD_FILE_BYTES) continue;
    const text = await readFile(join(root, path), "utf8");
    const news = name.startsWith("as-built/") ? plain : marked;
    const changed = text.replace(asWritten, () => (/\.json$/i.test(name) ? JSON.stringify(news).slice(1, -1) : news));
    if (changed !== text) await writeFileInRoot(root, path, changed);
  }
}
