/** The form with which a lawyer recommends Tolvo to another firm. */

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
export type ReferralForm = typeof EMPTY;

export const FIRM_SIZES = ["Just them", "2–5 lawyers", "6–20 lawyers", "More than 20"] as const;

/** How long a form that lacks only the consent waits before it points there. */
export const CONSENT_NUDGE_MS = 5000;

const REFERRAL_STAGE_LABEL: Partial<Record<string, string>> = {
  with_tolvo: "With Tolvo",
  known: "Already known",
  lead: "Lead",
  demo: "Demo done",
  sent: "Invitation sent",
  trial: "In trial",
  paying: "Customer",
  closed: "Closed",
};

export const referralStageLabel = (stage: string): string => REFERRAL_STAGE_LABEL[stage] ?? stage;

export const lacksOnlyConsent = ({ firmName, contactName, contactEmail, consent }: ReferralForm): boolean =>
  !consent && firmName.trim() !== "" && contactName.trim() !== "" && /^\S+@\S+\.\S+$/.test(contactEmail.trim());
