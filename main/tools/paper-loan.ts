/**
 * Lets a program work on copies of a workspace's papers: what it made of them is then known, however many people save
 * papers meanwhile. Only the jail of Linux can show one folder in the place of another; elsewhere there is no loan.
 */
import { execFile, execFileSync } from "node:child_process";
import { chmodSync, mkdirSync, readdirSync, renameSync, rmdirSync, rmSync, statSync } from "node:fs";
import { dirname, join } from "node:path";
import { promisify } from "node:util";
import { createLimiter } from "../../shared/limiter";
import { errorCode, type ReportCaught } from "../../shared/reports";
import { GENERATED_DIR, TOLVO_LENT_DIR } from "../../shared/workspace-paths";
import { listFilesRel } from "../workspace/files-on-disk";
import { versionOnDisk } from "../workspace/generated/paper-writers";
import { hostWritePathInRoot, isAbsence, isLink, lookAt } from "../workspace/safe-paths";
import { copyWithDates, putAside } from "./paper-copies";

/** More would take the disk seconds for each program. */
const MAX_BYTES = 512 * 1024 ** 2;
const COPIES_AT_ONCE = 16;
/** macOS allows no longer paths, and a colleague may open the same matter there. */
const MAX_PATH = 1000;
/** Line breaks and turned writing, which make a name read otherwise, and the sign for bytes that are no text. */
const ODD_SIGN = /[\p{Cc}\u202a-\u202e\u2066-\u2069\ufffd]+/gu;

/** Taken over, put aside because another version stands there, or forgotten. */
type Verdict = "take" | "aside" | "drop";

export type Loan = {
  /** Of what the program wrote or removed. All at once: nobody's paper changes between the verdict and what follows. */
  takeBack: (judge: (paper: string) => Verdict) => Record<"taken" | "putAside" | "kept", string[]>;
  end: () => Promise<void>;
};

export async function lendPapers(
  root: string,
  papers: readonly string[],
  reportCaught: ReportCaught,
): Promise<Loan | undefined> {
  const own = join(root, GENERATED_DIR);
  const size = papers.reduce((sum, paper) => sum + sizeOf(join(root, paper)), 0);
  if (process.platform !== "linux" || isLink(own) || size > MAX_BYTES) return undefined;
  const report = (reason: string) => reportCaught("paper-loan", reason);
  const folder = hostWritePathInRoot(root, TOLVO_LENT_DIR);
  const copyOf = (paper: string) => join(folder, paper.slice(GENERATED_DIR.length));
  const end = () => removeTree(folder).catch((error) => report(errorCode(error)));
  try {
    // A power cut may have left an older one.
    await removeTree(folder);
    for (const path of ["", ...foldersIn(own)]) mkdirSync(join(folder, path), { recursive: true });
    const inTurn = createLimiter(COPIES_AT_ONCE);
    await Promise.all(papers.map((paper) => inTurn(() => copyIfThere(join(root, paper), copyOf(paper)))));
  } catch (error) {
    report(errorCode(error));
    await end();
    return undefined;
  }
  const lent = new Map(papers.map((paper) => [paper, versionOnDisk(copyOf(paper))]));
  const lentFolders = foldersIn(folder);

  return {
    end,
    takeBack(judge) {
      makeOpenable(folder, report);
      const found = listFilesRel(folder, report).map((name) => `${GENERATED_DIR}/${name}`);
      const written = found.filter((paper) => versionOnDisk(copyOf(paper)) !== lent.get(paper));
      const removed = [...lent].filter(([paper, version]) => version && !lookAt(copyOf(paper))).map(([paper]) => paper);
      const verdicts = new Map([...written, ...removed].map((paper) => [paper, judge(paper)]));
      const inOwn = (path: string) => hostWritePathInRoot(root, join(GENERATED_DIR, path));

      const folders = foldersIn(folder);
      const added = folders.filter((path) => !lentFolders.includes(path));
      for (const path of added) mkdirSync(inOwn(path), { recursive: true });
      for (const paper of written) {
        const verdict = verdicts.get(paper);
        if (verdict === "take") {
          const own = hostWritePathInRoot(root, paper);
          // Somebody may have removed its folder meanwhile.
          mkdirSync(dirname(own), { recursive: true });
          renameSync(copyOf(paper), own);
        }
        if (verdict === "aside") putAside(root, paper, copyOf(paper));
      }
      for (const paper of removed) {
        if (verdicts.get(paper) === "take") rmSync(hostWritePathInRoot(root, paper), { force: true });
      }
      for (const path of lentFolders.reverse()) if (!folders.includes(path)) removeIfEmpty(inOwn(path));
      return {
        taken: written.filter((paper) => verdicts.get(paper) === "take"),
        putAside: written.filter((paper) => verdicts.get(paper) === "aside"),
        kept: removed.filter((paper) => verdicts.get(paper) === "aside"),
      };
    },
  };
}

const sizeOf = (file: string) => statSync(file, { throwIfNoEntry: false })?.size ?? 0;

/**
 * An unpacked archive may hold names in old encodings, folders that are closed to everybody, and paths too long for any
 * program. One of them would keep all that the program has made from being taken back.
 */
function makeOpenable(folder: string, report: (reason: string) => void): void {
  for (const raw of readdirSync(folder, { encoding: "buffer" })) {
    const found = raw.toString();
    let name = found.replace(ODD_SIGN, "_");
    if (name !== found) {
      while (lookAt(join(folder, name))) name = name.replace(/(?=\.[^.]*$|$)/, "_");
      renameSync(Buffer.concat([Buffer.from(`${folder}/`), raw]), join(folder, name));
    }
    const path = join(folder, name);
    const entry = lookAt(path);
    if (!entry?.isDirectory() && !entry?.isFile()) continue;
    const needed = entry.isDirectory() ? 0o700 : 0o600;
    if ((entry.mode & needed) !== needed) chmodSync(path, entry.mode | needed);
    if (path.length > MAX_PATH) {
      execFileSync("rm", ["-rf", "--", path]);
      report("too-deep");
    } else if (entry.isDirectory()) makeOpenable(path, report);
  }
}

/** A program may leave folders that are too deep for their whole path to be named. */
async function removeTree(folder: string): Promise<void> {
  await promisify(execFile)("rm", ["-rf", "--", folder]);
}

/** Each one behind the folder that it lies in. */
function foldersIn(folder: string, prefix = ""): string[] {
  if (!lookAt(folder)) return [];
  return readdirSync(folder, { withFileTypes: true })
    .filter((entry) => entry.isDirectory())
    .flatMap(({ name }) => [prefix + name, ...foldersIn(join(folder, name), `${prefix}${name}/`)]);
}

async function copyIfThere(from: string, to: string): Promise<void> {
  try {
    await copyWithDates(from, to);
  } catch (error) {
    if (!isAbsence(error)) throw error;
  }
}

function removeIfEmpty(folder: string): void {
  try {
    rmdirSync(folder);
  } catch (error) {
    // Somebody has put something there meanwhile, or removed it himself.
    if (!["ENOTEMPTY", "ENOENT"].includes(errorCode(error))) throw error;
  }
}
