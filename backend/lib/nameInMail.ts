/** What a mail may show of a name: anybody can found a firm called like a bank's warning, and invite strangers to it. */
import { shorten } from "../../shared/text/cut-text";

const MAX_LENGTH = 120;
/** Shows nothing, and keeps mail programs from making a link of a name such as "Booking.com". */
const UNLINKED = "\u200c";

/** The name as plain words in one line, of which no part can be clicked. */
export function nameInMail(name: string): string {
  const words = name
    .replace(/[\p{C}\p{Zl}\p{Zp}\s]+/gu, " ")
    .replace(/[a-z][a-z\d+.-]*:\/\/|\bwww\./gi, "")
    .trim()
    .split(" ")
    .map((word) => (word.includes("@") ? word : word.replace(/\.(?=[\p{L}\d]{2})/gu, `.${UNLINKED}`)));
  return shorten(words.join(" "), MAX_LENGTH);
}
