/** What is said of files that were read to their end and gave no words, or only words without their form. */
import { RAW_TEXT, SMALL_IMAGE, STORED_ONLY } from "../../../shared/being-read";
import type { Doc } from "../../_generated/dataModel";

/** Logos and signatures come by the dozen with e-mails: a model looks at one only when somebody asks for it. */
const SMALL_PICTURE_BYTES = 100_000;
export const NOT_DESCRIBED = `${SMALL_IMAGE}, not described`;

export function whyWithoutText({ fileType, sizeBytes }: Pick<Doc<"documents">, "fileType" | "sizeBytes">): string {
  if (fileType === "image") return sizeBytes <= SMALL_PICTURE_BYTES ? NOT_DESCRIBED : "Visual-only";
  if (fileType === "pdf") return `${STORED_ONLY}text recognition found no words in it`;
  return `${STORED_ONLY}there are no words in it`;
}

export const MAILBOX = `${RAW_TEXT}the messages of this mailbox are not taken apart, and attachments are not read`;

/** Such files hold one message after the other, each below a line of its own. */
export const isMailbox = (filename: string, pages: readonly string[]): boolean =>
  /\.mbox$/i.test(filename) || /^From \S+ .*\d{4}\s*\n[\w-]+: /.test(pages[0] ?? "");
