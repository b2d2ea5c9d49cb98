/**
 * Who in this process wrote a paper as it stands now. Chats, the editor and the synchronisation save in one folder at the
 * same time, and each has to know its own work.
 */
import { statSync } from "node:fs";

/** Whoever writes is known by an object of its own. */
type Writer = { chatId?: string };

/** A program of a chat's runs, and may have written it. */
export const UNSURE = Symbol("unsure");

export type PaperWriters = ReturnType<typeof createPaperWriters>;

export function createPaperWriters() {
  const last = new Map<string, { writer: Writer; version: string }>();
  const programs = new Map<string, Promise<unknown>>();
  /** By folder, what its program can't change: whoever changes that meanwhile is somebody else. */
  const held = new Map<string, (file: string) => boolean>();
  /** Papers that this process has changed for their writers: what they have seen is the same paper still. */
  const mended = new Map<string, { from: string; to: string }>();

  return {
    /** To be called as soon as the file is written. */
    note(file: string, writer: Writer): void {
      last.set(file, { writer, version: versionOnDisk(file) });
    },

    isOfAnother(file: string, writer: Writer): boolean {
      const known = last.get(file);
      return known !== undefined && known.writer !== writer && known.version === versionOnDisk(file);
    },

    /** Nothing when a person has saved it, here or in another program. */
    chatOf(root: string, file: string): string | typeof UNSURE | undefined {
      const known = last.get(file);
      if (known && known.version === versionOnDisk(file)) return known.writer.chatId;
      return programs.has(root) && !held.get(root)?.(file) ? UNSURE : undefined;
    },

    /** For the program that runs in this folder, until it has ended. */
    hold(root: string, isHeld: (file: string) => boolean): void {
      held.set(root, isHeld);
    },

    /** For a change that leaves the paper its writer's, such as one that takes out hidden links; `change` says if it was made. */
    async mend(file: string, change: () => Promise<boolean>): Promise<boolean> {
      const [before, from] = [versionOnDisk(file), contentVersion(file)];
      const isMended = await change();
      const known = last.get(file);
      if (isMended && known?.version === before) last.set(file, { ...known, version: versionOnDisk(file) });
      if (isMended) mended.set(file, { from, to: contentVersion(file) });
      return isMended;
    },

    /** Whether all that sets the two versions apart is such a change. */
    isMendedFrom(file: string, version: string): boolean {
      const change = mended.get(file);
      return change !== undefined && change.from === version && change.to === contentVersion(file);
    },

    /** Programs of one folder run one after another: of two at once nobody could tell which had written a paper. */
    oneProgramAtATime<Result>(root: string, run: () => Promise<Result>): Promise<Result> {
      const before = programs.get(root) ?? Promise.resolve();
      const result = before.then(run).finally(() => held.delete(root));
      const ended = result.then(
        () => undefined,
        () => undefined,
      );
      programs.set(root, ended);
      void ended.then(() => {
        if (programs.get(root) === ended) programs.delete(root);
      });
      return result;
    },
  };
}

/** Empty when there is no such file. A program can set the time of a change, but not that of the entry on the disk. */
export function versionOnDisk(file: string): string {
  const found = statSync(file, { throwIfNoEntry: false });
  return found ? `${found.size}:${found.mtimeMs}:${found.ctimeMs}` : "";
}

/** Also the same for a copy that was brought back with its dates. */
export function contentVersion(file: string): string {
  const found = statSync(file, { throwIfNoEntry: false });
  return found ? `${found.size}:${found.mtimeMs}` : "";
}
