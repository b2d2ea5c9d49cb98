/**
 * Which e-mail addresses are valid, which are a firm's own, and which belong to nobody in particular, such as “info@”.
 */
import { invalid } from "./errors";

const OPEN_MAIL = /^(?:gmail|googlemail|outlook|hotmail|live|msn|yahoo|icloud|me|aol|gmx|proton|protonmail)\./;

/** The domain of a firm's own mail; nothing for one where anybody can have an address. */
export function firmDomain(email: string): string | undefined {
  const domain = email.slice(email.lastIndexOf("@") + 1).toLowerCase();
  return domain && !OPEN_MAIL.test(domain) ? domain : undefined;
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
