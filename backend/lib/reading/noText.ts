/** What is said of files that were read to their end and gave no words, or only words without their form. */
import { RAW_TEXT, STORED_ONLY } from "../../../shared/documents/being-read";
import { undescribed } from "../../../shared/documents/undescribed-pictures";
import type { Doc } from "../../_generated/dataModel";

export function whyWithoutText({ fileType, sizeBytes }: Pick<Doc<"documents">, "fileType" | "sizeBytes">): string {
  if (fileType === "image") return undescribed(sizeBytes);
  if (fileType === "pdf") return `${STORED_ONLY}text recognition found no words in it`;
  return `${STORED_ONLY}there are no words in it`;
}

export const MAILBOX = `${RAW_TEXT}the messages of this mailbox are not taken apart, and attachments are not read`;

/** Such files hold one message after the other, each below a line of its own. */
export const isMailbox = (filename: string, pages: readonly string[]): boolean =>
  /\.mbox$/i.test(filename) || /^From \S+ .*\d{4}\s*\n[\w-]+: /.test(pages[0] ?? "");
