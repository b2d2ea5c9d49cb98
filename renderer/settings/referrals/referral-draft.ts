/** What a referral asks for, and which details it can't be sent without. */

/** A referral while it is being written. */
export const EMPTY = {
  firmName: "",
  contactName: "",
  contactRole: "",
  contactEmail: "",
  contactPhone: "",
  location: "",
  firmSize: "",
  howKnown: "",
  introLine: "",
  consent: false,
  introRequested: true,
};
export type ReferralDraft = typeof EMPTY;

export const FIRM_SIZES = ["Just them", "2–5 lawyers", "6–20 lawyers", "More than 20"] as const;
export const MAX_INTRO_CHARS = 300;

/** How long a form that lacks only the consent waits before it points there. */
export const CONSENT_NUDGE_MS = 5000;

/** Whoever is to be called, and where: all that it takes besides their consent. */
export const isNamed = ({ firmName, contactName, contactEmail }: ReferralDraft): boolean =>
  firmName.trim() !== "" && contactName.trim() !== "" && /\S+@\S+\.\S+/.test(contactEmail);

export const firstNameOf = (name: string): string => name.trim().split(/\s+/)[0] ?? "";

/** What is sent: texts that nobody had to write are left out when they are empty. */
export function referralArgs(draft: ReferralDraft) {
  const { firmName, contactName, contactEmail, consent, introRequested, introLine, ...optional } = draft;
  const filled = Object.entries({ ...optional, introLine: introRequested ? introLine : "" })
    .map(([name, text]) => [name, text.trim()] as const)
    .filter(([, text]) => text);
  return { firmName, contactName, contactEmail, consent, introRequested, ...Object.fromEntries(filled) };
}
