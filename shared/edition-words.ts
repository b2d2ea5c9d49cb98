/** Says texts of the screens and the server, which are written for a law firm, in the words of a legal department. */
import { type Edition, type EditionProfile, editionProfile } from "./editions";

/** Says a text in the edition's words; what is put into a template, such as a name, stays as it is. */
export type Say = (text: string | TemplateStringsArray, ...values: unknown[]) => string;

/** Longer ones first: what a phrase covers is left alone by the words in it. */
const phrasesOf = (profile: EditionProfile) => {
  // These names are written for labels, so those used inside sentences are put in lower case
  // below; a capital comes back from the text that is replaced.
  const { adminTitle, clientNoun, clientsNavLabel, orgNounLower, otherSideNoun, playbookLabel } = profile;
  const admin = adminTitle.toLowerCase();
  const company = clientNoun.toLowerCase();
  const otherSide = otherSideNoun.toLowerCase();
  // The keys become the alternatives of one pattern, tried in this order, and the first that fits
  // at a place wins. If "firm" stood before "firm admin", "your firm admin" would become "your
  // legal department admin" instead of "your admin". Keys must be in lower case, because matches
  // are looked up that way, and characters with a meaning in regular expressions would act as
  // such.
  return Object.entries({
    // Neither the privilege nor another company's lawyers change their name.
    "attorney-client": "attorney-client",
    "attorney–client": "attorney–client",
    "law firm": "law firm",
    "set up another firm": "set up another organization",
    "another firm": "a law firm",
    "colleague@firm": `colleague@${company}`,
    "a firm owner or admin": `an owner or ${admin}`,
    "firm owners and administrators": "owners and administrators",
    "a firm admin": `an ${admin}`,
    "in firm admin → general": `in the ${company}’s settings`,
    "in firm admin → offices": `on the ${clientsNavLabel} page`,
    "firm administrator": admin,
    "firm admins": `${admin}s`,
    "firm admin": admin,
    "firm members": "colleagues",
    "firm member": "colleague",
    "firm playbook": playbookLabel.toLowerCase(),
    "firm-wide": "department-wide",
    "firm-level": "department-level",
    "firm work product": "legal work product",
    "firm interview": "setup interview",
    "firm matters": "department matters",
    "firm memory": "department memory",
    "firm default": "department default",
    firm: orgNounLower,
    "whole caseload": "existing matters",
    caseload: "matters",
    "client meetings": "business meetings",
    "client meeting": "business meeting",
    "client file": "matter file",
    "client-wide": `${company}-wide`,
    "with no client and no matter": "with no matter",
    "matters and clients": "matters",
    "matter and client": "matter",
    "matter or client": "matter",
    "client folders containing case folders, or one folder per case; tolvo recognizes either": "one folder per case",
    "a client or outside party": "a colleague or outside party",
    "all clients": `the ${company}`,
    "a client": `the ${company}`,
    "your client": `the ${company}`,
    "co-client": company,
    clients: company,
    client: company,
    "opposing parties": "counterparties",
    "opposing party": otherSide,
    "opposing counsel": `${otherSide}’s counsel`,
    "opposing team": otherSide,
    "outside counsel, experts, or co-counsel at another firm": "outside counsel or experts",
    "co-counsel": "outside counsel",
    "co counsel": "outside counsel",
    "a partner": "the general counsel",
    "partner, paralegal": "General Counsel, Paralegal",
    "engagement letters": "notices",
    "practice areas": "matter types",
    "practice area": "matter type",
    "your practice": "your work",
    "team’s practice": "team’s practice",
    practice: "type",
  });
};

/**
 * Carries over a capital at the beginning and no other: "Opposing party" becomes "Counterparty".
 * After a small letter the new words stay as the list has them.
 */
const as = (shown: string, said: string) =>
  /^\p{Lu}/u.test(shown) ? said.charAt(0).toUpperCase() + said.slice(1) : said;

/**
 * Builds the list and its pattern once for a profile; the function returned uses them again for
 * each text.
 */
function speaker(profile: EditionProfile): (text: string) => string {
  const said = new Map(phrasesOf(profile));
  // No letter, digit, underscore or hyphen may touch a phrase, so "Confirm" is left alone, and
  // "client-wide" needs an entry of its own beside "client". An apostrophe may follow: "firm’s"
  // becomes "legal department’s".
  const known = new RegExp(`(?<![\\w-])(?:${[...said.keys()].join("|")})(?![\\w-])`, "gi");
  // What has been put in is not searched again, so the "a law firm" that replaces "another firm"
  // stays.
  return (text) => text.replace(known, (shown) => as(shown, said.get(shown.toLowerCase()) ?? shown));
}

const toDepartment = speaker(editionProfile("in_house"));

/**
 * Of a template only the fixed pieces are changed, each by itself, so a phrase that a value
 * interrupts is not recognised. The pieces are taken with their escapes already resolved and
 * handed over as raw, which makes String.raw join them with the values without touching either.
 */
const inWords =
  (change: (text: string) => string): Say =>
  (text, ...values) =>
    typeof text === "string" ? change(text) : String.raw({ raw: text.map(change) }, ...values);

export const SAY: Record<Edition, Say> = { firm: inWords((text) => text), in_house: inWords(toDepartment) };
