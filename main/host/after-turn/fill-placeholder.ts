/**
 * The one way by which an authority that was found after a turn comes into a paper: the host checks it and writes it in
 * the place of its placeholder, there and in the build file, from which the next revision is made.
 */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { z } from "zod";
import { expectedToolFailure } from "../../agent/failure-marks";
import { buildTool } from "../../agent/tool";
import { type Fragment, type Replacement, replaceInWordFile } from "../../legal/word/replace-words";
import { writeFileInRoot } from "../../workspace/safe-paths";
import type { AuthorityCheck } from "./authority-check";
import { carryIntoBuildFiles, type FilledPlace } from "./carry-into-build-files";

export type Filled = { placeholder: string; citation: string };

const PROMPT = `Put a verified authority in the place of one placeholder of the deliverable. This is the only way to change it. The host verifies the citation, looks for your words in the authority's own text, and has a reviewer decide whether they bear out the sentence; when one of these fails, the placeholder stays and you are told why.`;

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
      const found: FilledPlace[] = [];
      const news = replaceIn(path, bytes, (paragraph) => {
        const range = find(paragraph);
        if (!range) return undefined;
        const written = `${citation}${isSentence(paragraph, range) && !citation.endsWith(".") ? "." : ""}`;
        found.push({ paragraph, placeholder: paragraph.slice(range.start, range.end), written });
        return { ...range, news: toFragments(written) };
      });
      const [place] = found;
      if (!news || !place) throw expectedToolFailure("The deliverable holds no such placeholder.");
      const plain = citation.replaceAll("*", "");
      const reason = await check({ citation: plain, support, ...place });
      if (reason) throw expectedToolFailure(`The placeholder stays. ${reason}`);

      const end = await begin();
      // Whoever has corrected the paper meanwhile goes on with it.
      if (!end || !bytes.equals(await readFile(join(root, path)))) {
        await end?.();
        throw expectedToolFailure("Somebody has changed the deliverable and goes on with it. Leave it, and finish.");
      }
      try {
        await writeFileInRoot(root, path, news);
        // The paper has it from now on, whatever becomes of its build file.
        onFilled({ placeholder: place.placeholder, citation: plain });
        await carryIntoBuildFiles(root, path, place);
      } finally {
        await end();
      }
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

/** Behind a whole sentence it stands for one of its own. */
const isSentence = (paragraph: string, { start, end }: Range): boolean =>
  /[.!?]["”’)]*\s*$/.test(paragraph.slice(0, start)) && /^\s*(?:$|[A-Z])/.test(paragraph.slice(end));

function toFragments(citation: string): Fragment[] {
  return citation.split(/(\*[^*]+\*)/).flatMap((part) => {
    if (part === "") return [];
    return /^\*.+\*$/.test(part) ? { text: part.slice(1, -1), italic: true } : { text: part };
  });
}

function replaceIn(path: string, bytes: Buffer, find: (text: string) => Replacement | undefined): Buffer | undefined {
  if (/\.docx$/i.test(path)) return replaceInWordFile(bytes, find);
  const lines = bytes.toString("utf8").split("\n");
  const hasMarks = /\.md$/i.test(path);
  for (const [index, line] of lines.entries()) {
    const found = find(line);
    if (!found) continue;
    const news = found.news.map(({ text, italic }) => (italic && hasMarks ? `*${text}*` : text)).join("");
    lines[index] = line.slice(0, found.start) + news + line.slice(found.end);
    return Buffer.from(lines.join("\n"));
  }
  return undefined;
}
