/**
 * Which e-mail addresses are valid, which are a firm's own, and which belong to nobody in particular, such as “info@”.
 */
import { invalid } from "./errors";

/** Where anybody can have an address: of the first with any ending, of the others with this one. */
const OPEN_MAIL =
  /^(?:gmail|googlemail|outlook|hotmail|live|msn|yahoo|ymail|rocketmail|icloud|aol|gmx|proton|protonmail|fastmail|yandex)\./;
const OPEN_DOMAINS = new Set(
  (
    "me.com mac.com pm.me mail.com hey.com zoho.com tuta.com juno.com netzero.com " +
    // With people's connection to the internet. These companies themselves write from others, such as att.com.
    "att.net bellsouth.net centurylink.net charter.net comcast.net cox.net earthlink.net embarqmail.com frontier.com " +
    "frontiernet.net juno.net mindspring.com netzero.net optimum.net optonline.net pacbell.net roadrunner.com " +
    "sbcglobal.net suddenlink.net tds.net verizon.net windstream.net"
  ).split(" "),
);

/** The domain of a firm's own mail; nothing for one where anybody can have an address. */
export function firmDomain(email: string): string | undefined {
  const domain = email.slice(email.lastIndexOf("@") + 1).toLowerCase();
  return domain && !OPEN_MAIL.test(domain) && !OPEN_DOMAINS.has(domain) ? domain : undefined;
}

const SHARED_BOX =
  /^(?:e-?)?(?:service|serve|fil(?:e|ing)s?|pleadings?|docket(?:ing)?|litigation|notices?|court|office|info|mail|contact|reception)\d*@/i;

/** Whether the address is the firm's own rather than one person's. */
export const isSharedEmail = (email: string): boolean => SHARED_BOX.test(email);

/** The address as it is stored and compared; refuses what can't be one. */
export function cleanEmail(text: string): string {
  const email = text.trim().toLowerCase();
  return /^[^\s@<>"]+@[^\s@<>"]+\.[^\s@<>".]+$/.test(email) ? email : invalid("That is not an e-mail address.");
}
