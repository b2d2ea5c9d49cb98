/** How any screen asks for the password of locked files; the dialog itself belongs to the files. */
import type { Id } from "../../backend/_generated/dataModel";

/** `where` says where the file lies. */
export type LockedPdfFile = { _id: Id<"documents">; filename: string; where?: string };

type Opener = (files: readonly LockedPdfFile[]) => void;

let opener: Opener | undefined;

/** Opens the dialog for these files, unless one is open. */
export const askToUnlockPdfs = (files: readonly LockedPdfFile[]): void => opener?.(files);

export function answerUnlockRequests(open: Opener): () => void {
  opener = open;
  return () => {
    if (opener === open) opener = undefined;
  };
}
