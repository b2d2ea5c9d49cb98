/**
 * What the assistant has read and written among a workspace's papers. People go on with them in Word, and other chats
 * write beside it: it replaces only what it has last seen itself, and only what it wrote is judged, sent back or
 * completed. Nothing here goes by the names in a call: a script can put a name together.
 */
import { rmSync } from "node:fs";
import { basename, join } from "node:path";
import { foldSegment } from "../../shared/disk-file-names";
import { inTime } from "../../shared/in-time";
import type { ReportCaught } from "../../shared/reports";
import { isObeyedByWindows } from "../../shared/upload-rules";
import { GENERATED_DIR } from "../../shared/workspace-paths";
import { expectedToolFailure } from "../agent/failure-marks";
import type { Tool } from "../agent/tool";
import type { Hydrate } from "../workspace/fetch-when-absent";
import { isOpenElsewhere } from "../workspace/generated/open-elsewhere";
import { createPaperWriters, type PaperWriters, versionOnDisk } from "../workspace/generated/paper-writers";
import { corpusPathsInShellInput } from "../workspace/turns/documents-in-tool-calls";
import { keyOf, papersIn, savedAt, versionOf } from "./generated-papers";
import { MAX_READ_ONLY_FILES, type RunInSandbox, type SandboxResult } from "./jail/types";
import { asidePath, putAside, runWithCopies } from "./paper-copies";
import { type Loan, lendPapers } from "./paper-loan";

export type PaperChange = {
  /** In the workspace. */
  path: string;
  /** When the call that changed it last had ended. */
  at: number;
};

/** A large packet comes on behind its text: until it is here, the assistant is told to read it once more before it writes. */
const LONGEST_FETCH_MS = 20_000;

const GENERATED_KEY = `${keyOf(GENERATED_DIR)}/`;

export type PaperRecord = ReturnType<typeof createPaperRecord>;

export function createPaperRecord({
  root,
  chatId,
  reportCaught,
  writers = createPaperWriters(),
  now = Date.now,
}: {
  root: string;
  chatId?: string;
  reportCaught: ReportCaught;
  /** Shared by all who write in this process. */
  writers?: PaperWriters;
  now?: () => number;
}) {
  /** The version of each paper that the assistant last had before it. */
  const seen = new Map<string, string>();
  const changed = new Map<string, number>();
  /** What the run was to write into, and did not. */
  const refused = new Set<string>();
  let atStart: ReadonlySet<string> = new Set();
  /** Documents of the matter, by their paths. */
  let readNow: string[] = [];
  let readEarlier: string[] = [];
  const self = { ...(chatId && { chatId }) };

  const papers = () => papersIn(root, reportCaught);
  const onDisk = (paper: string) => versionOnDisk(join(root, paper));
  const isUnseen = (paper: string) => {
    const known = seen.get(keyOf(paper));
    return known !== versionOf(root, paper) && !(known && writers.isMendedFrom(join(root, paper), known));
  };
  const versions = () => new Map([...papers()].map((paper) => [paper, onDisk(paper)]));

  function noteWritten(paper: string, isWhollySeen: boolean): void {
    changed.set(paper, now());
    refused.delete(paper);
    writers.note(join(root, paper), self);
    if (isWhollySeen) seen.set(keyOf(paper), versionOf(root, paper));
  }

  async function runOnLoan(loan: Loan, run: () => Promise<SandboxResult>, { before, unseen, held }: Facts) {
    try {
      const result = await run();
      if (result.floodedDisk) return { result, notes: [] };
      const {
        taken,
        putAside: aside,
        kept,
      } = loan.takeBack((paper) => {
        if (isBesideHeld(held, paper)) return "drop";
        if (isObeyedByWindows(paper)) return "aside";
        return !unseen.has(paper) && onDisk(paper) === (before.get(paper) ?? "") ? "take" : "aside";
      });
      for (const paper of taken) noteWritten(paper, true);
      const noteOf = (paper: string) => {
        if (isObeyedByWindows(paper)) return paperPutAside(paper);
        if (!unseen.has(paper)) return savedMeanwhile(paper);
        return before.get(paper) === "" ? paperPutAside(paper) : heldPaper(paper);
      };
      for (const paper of [...kept, ...aside]) refused.add(paper);
      return { result, notes: [...kept.map(heldPaper), ...aside.map(noteOf)] };
    } finally {
      await loan.end();
    }
  }

  /** Of what is new or changed, only that is a person's of which it is known. */
  async function runInPlace(run: () => Promise<SandboxResult>, { before, unseen, held, open }: Facts) {
    const guarded = open.filter((paper) => unseen.has(paper));
    const { result, undone } = await runWithCopies(root, guarded, run, (paper) => {
      const file = join(root, paper);
      // Whoever has it open saves from there.
      return onDisk(paper) !== before.get(paper) && !writers.isOfAnother(file, self) && !isOpenElsewhere(file);
    });
    const replaced: string[] = [];
    for (const [paper, version] of versions()) {
      if (version === "" || version === before.get(paper) || held.includes(paper) || guarded.includes(paper)) continue;
      if (writers.isOfAnother(join(root, paper), self)) continue;
      if (isBesideHeld(held, paper)) rmSync(join(root, paper));
      // Of a colleague's paper that is not on this disk there was nothing to hold.
      else if (unseen.has(paper) || isObeyedByWindows(paper)) replaced.push(paper);
      // Whoever has it open saves from there: it may be his version that lies here now.
      else noteWritten(paper, !isOpenElsewhere(join(root, paper)));
    }
    for (const paper of replaced) putAside(root, paper);
    for (const paper of [...undone, ...replaced]) refused.add(paper);
    return { result, notes: [...undone.map(heldPaper), ...replaced.map(paperPutAside)] };
  }

  return {
    /** A message of the user begins a new run. */
    begin(): void {
      changed.clear();
      refused.clear();
      atStart = papers();
      readEarlier = [...readNow, ...readEarlier];
      readNow = [];
    },

    /** What the papers were written from: the documents that were read for them, those of this run first. */
    documentsRead: (): readonly string[] => [...new Set([...readNow, ...readEarlier])],

    /** The papers that were there when the run began. A replaced file counts, though the disk calls it new. */
    atStart: (): readonly string[] => [...atStart],

    /** What the run has written, without what has gone since. */
    list: (): PaperChange[] =>
      [...changed].map(([path, at]) => ({ path, at })).filter(({ path }) => onDisk(path) !== ""),

    /** Papers that the run still has to write, or to tell the user of. */
    notWritten: (): readonly string[] => [...refused],

    /**
     * For a tool that shows the model the file at its `path`. With `hydrate` a colleague's paper comes to this disk first,
     * even where its text is here: only then is it known of which version the next one is made.
     */
    reading: (tool: Tool, hydrate?: Hydrate): Tool => ({
      ...tool,
      async *execute(input, context) {
        const key = keyOf(input.path);
        const path = String(input.path);
        if (hydrate && key.startsWith(GENERATED_KEY) && onDisk(path) === "") {
          await inTime(hydrate(path), LONGEST_FETCH_MS);
        }
        const version = key.startsWith(GENERATED_KEY) ? versionOf(root, path) : "";
        const result = yield* tool.execute(input, context);
        if (version) seen.set(key, version);
        else if (typeof input.path === "string") readNow.push(input.path);
        return result;
      },
    }),

    /** For the tool that writes the file at its `path`. */
    writing: (tool: Tool): Tool => ({
      ...tool,
      async *execute(input, context) {
        const key = keyOf(input.path);
        const find = () => [...papers()].find((paper) => keyOf(paper) === key);
        const old = find();
        const isReplaced = old !== undefined && input.append !== true;
        if (isReplaced && isUnseen(old)) {
          refused.add(old);
          throw expectedToolFailure(unseenPaper(old));
        }
        // What is added to a paper shows nothing of what stood there.
        const isWhollySeen = old === undefined || !isUnseen(old);
        const result = yield* tool.execute(input, context);
        const paper = find();
        if (paper) noteWritten(paper, isWhollySeen);
        return result;
      },
    }),

    /** A program finds what it may not replace as it finds the evidence: to be read only. */
    guarding:
      (run: RunInSandbox): RunInSandbox =>
      (options) =>
        writers.oneProgramAtATime(root, async () => {
          const before = versions();
          const unseen = new Set([...before.keys()].filter(isUnseen));
          const here = [...before.keys()].filter((paper) => before.get(paper) !== "").sort(byNewest(root));
          const held = here.filter((paper) => unseen.has(paper)).slice(0, MAX_READ_ONLY_FILES);
          const open = here.filter((paper) => !held.includes(paper));
          const facts = { before, unseen, held, open };
          const loan = await lendPapers(root, open, reportCaught);
          const heldFiles = new Set(held.map((paper) => join(root, paper)));
          writers.hold(root, (file) => loan !== undefined || heldFiles.has(file));
          const jailed = () => run({ ...options, readOnly: held, onCopies: loan !== undefined });
          const { result, notes } = await (loan ? runOnLoan(loan, jailed, facts) : runInPlace(jailed, facts));
          readNow.push(...corpusPathsInShellInput(options));
          const untouched = held.filter(isRefusedIn(result.stderr));
          for (const paper of untouched) refused.add(paper);
          const all = [...untouched.map(heldPaper), ...notes];
          return all.length > 0 ? { ...result, stderr: [result.stderr.trimEnd(), ...all].join("\n") } : result;
        }),
  };
}

/** The workspace's papers before a program runs, the newest first. */
type Facts = {
  before: ReadonlyMap<string, string>;
  unseen: ReadonlySet<string>;
  /** The jail lets nobody change them. */
  held: readonly string[];
  open: readonly string[];
};

/** A held paper itself, or what was written beside it to take its place, and left there when that failed. */
const isBesideHeld = (held: readonly string[], paper: string) =>
  held.some((other) => paper === other || paper.startsWith(`${other}.`));

const byNewest = (root: string) => (one: string, other: string) => savedAt(root, other) - savedAt(root, one);

/** As the systems say that a file can't be written, replaced or removed. */
const REFUSED = /read-only file system|resource busy|not permitted|permission denied|access is denied/i;

function isRefusedIn(complaint: string): (paper: string) => boolean {
  const lines = complaint
    .split("\n")
    .filter((line) => REFUSED.test(line))
    .map(foldSegment);
  return (paper) => lines.some((line) => line.includes(foldSegment(basename(paper))));
}

const READ_FIRST = "Read it with readDocument, keep every such change in what you write, then make this call again.";
const unseenPaper = (paper: string) =>
  `Nothing was written, because "${paper}" may hold changes that somebody made in it and that you have not seen. ${READ_FIRST}`;
const heldPaper = (paper: string) =>
  `[run] "${paper}" was not written, because it may hold changes that somebody made in it and that you have not seen. ${READ_FIRST}`;
const savedMeanwhile = (paper: string) =>
  `[run] Somebody saved "${paper}" while the program ran, and it stays as they saved it. What the program wrote is at "${asidePath(paper)}" instead. ${READ_FIRST}`;
const paperPutAside = (paper: string) =>
  isObeyedByWindows(paper)
    ? `[run] "${paper}" is a program or a shortcut, and no such file may lie among a matter's documents. It is at "${asidePath(paper)}" instead.`
    : `[run] A colleague's "${paper}" is among the matter's papers, though not on this computer, and you have not seen it as it stands. What was written is at "${asidePath(paper)}" instead. ${READ_FIRST}`;
