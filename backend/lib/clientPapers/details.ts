/** What the papers tell of the client and the case. Whatever two of them give differently stays open. */
import { STATE_NAMES } from "../../../shared/legal/courts/state-names";
import { isCompanyName } from "../conflicts/matchNames";
import { CAPTION_LINES, CASE_NUMBER, captionOf, leftColumn, SIDE_AT_END } from "./caption";
import { datesIn } from "./datesIn";
import { LABEL_LINES, nameIn, valueIn } from "./labels";
import { type DetailsProposal, type ReadPage, sourceOf } from "./mentions";
import { readNames, sideOf } from "./readByRules";
import { inUsualLetters, isNameOf, nameKey, toName } from "./writtenNames";

type IsClient = (name: string) => boolean;
type Field = DetailsProposal["fields"][number];

/** What the papers tell of the client and the case. A value that two papers give differently is left open. */
export function readDetails(
  pages: readonly ReadPage[],
  clientName: string,
  firmName: string,
  own: readonly string[] = [],
): DetailsProposal {
  // The chosen name goes in as well, so that the roles are told from that client's side even where
  // no signature shows whom the firm acts for.
  const { parties } = readNames(pages, firmName, own, clientName);
  const isClient = isNameOf(clientName, parties);
  const others = parties.filter(({ name }) => !isClient(name));
  const captions = pages.flatMap((page) => readCaption(page, isClient));
  const clients = captions.filter(({ isClients }) => isClients);
  // Once a caption names the client, captions of other people's cases no longer count, so their
  // numbers and courts can't make the client's own look disputed. If none names the client, all of
  // them are used.
  const cases = clients.length > 0 ? clients : captions;
  const fields = [
    ...readAboutClient(pages, isClient),
    ...only(
      "matter.caseNumber",
      cases.flatMap(({ caseNumber }) => caseNumber ?? []),
    ),
    ...only(
      "matter.court",
      cases.flatMap(({ court }) => court ?? []),
    ),
    ...only(
      "matter.state",
      cases.flatMap(({ state }) => state ?? []),
    ),
    ...only("matter.incidentDate", pages.flatMap(incidentIn)),
    ...readInsurance(pages, isClient),
  ];
  const value = (key: string) => fields.find((field) => field.key === key)?.value;
  // This looks at all captions, also those set aside above. Numbers are compared by key, so one
  // that is merely written differently needn't count twice.
  const numbers = new Set(captions.flatMap(({ caseNumber }) => (caseNumber ? [nameKey(caseNumber.value ?? "")] : [])));
  const against = others.filter(({ role }) => role === "adverse");
  // An adverse party with a known side in a caption is preferred to one that is merely mentioned,
  // since the name of the matter follows the caption.
  const adverse = against.find(({ side }) => side) ?? against[0];
  // A matter is called as its caption is, whichever side the client stands on.
  const sides = [clientName, adverse?.name ?? ""];
  // Turned in place before the names are joined below: a client who is the defendant comes second.
  if (sideOf(clientName, parties) === "defendant") sides.reverse();
  const text = pages.map((page) => page.text).join("\n");
  // A word such as "struck" is not enough by itself; a date of the incident must have been agreed
  // on, too.
  const isInjury =
    value("matter.incidentDate") !== undefined && /\b(?:injur(?:y|ies|ed)|struck|collision)\b/i.test(text);
  const court = value("matter.court");
  return {
    fields,
    suggested: {
      matterName: adverse ? sides.map(shortName).join(" v. ") : clientName,
      ...(isInjury ? { matterType: "pi" } : FAMILY_PAPER.test(text) && { matterType: "family" }),
      ...(court && { courtSystem: /united states|federal/i.test(court) ? "federal" : "state" }),
      ...(/\b(?:diagnos[ie]s|discharge summary|treatment plan|radiology|chief complaint)\b/i.test(text) && {
        medicalRecords: true,
      }),
    },
    parties: [
      { name: clientName, role: "client", entityType: entityTypeOf(clientName) },
      // Somebody else on the firm's side stays among the people of the matter.
      ...others.map(({ name, role, source }) => ({
        name,
        role: role === "client" ? ("other" as const) : role,
        entityType: entityTypeOf(name),
        source,
      })),
    ],
    client: { name: clientName },
    ...(numbers.size > 1 && { multipleMatters: "The files carry more than one case number." }),
  };
}

/** The title of the paper that opens such a case. Others speak of somebody's divorce as well. */
const FAMILY_PAPER =
  /^\s*(?:verified |joint |amended )*(?:complaint|petition) for (?:divorce|dissolution of marriage|legal separation)\b/im;

export const entityTypeOf = (name: string) =>
  isCompanyName(name) ? ("organization" as const) : ("individual" as const);

/**
 * The suffix goes first, or it would be taken for the surname: "Ann Lee, Jr." gives "Lee".
 */
const shortName = (name: string) =>
  isCompanyName(name)
    ? name
    : (name
        .replace(/,? (?:jr|sr|ii|iii|iv)\.?$/i, "")
        .split(" ")
        .at(-1) ?? name);

/** A field, when all that speak of it say the same. */
function only(key: string, found: readonly Omit<Field, "key">[]): Field[] {
  // With nothing found, first is undefined and the test of the rest passes on an empty list, so
  // first is checked again before a field is made. When values agree, the first one and its source
  // are kept.
  const [first, ...rest] = found;
  const isAgreed = rest.every(({ value }) => nameKey(value ?? "") === nameKey(first?.value ?? ""));
  return first && isAgreed ? [{ key, ...first }] : [];
}

/**
 * A separator is required before the last four digits, so ten digits in a row are not read as a
 * phone number.
 */
const PHONE = /(?:\+?1[ .-]?)?\(?\b\d{3}\)?[ .-]?\d{3}[ .-]\d{4}\b(?: ?(?:x|ext\.?) ?\d+)?/;
const EMAIL = /\b[\w.+-]+@[\w-]+(?:\.[\w-]+)+\b/;
const STREET = /^\d+[\w-]* .*\p{L}{2}/u;
/**
 * A town's line must end in a state's two letters and a ZIP code, as in ", DC 20001".
 */
const TOWN = /,\s*[A-Z]{2}\.?\s+\d{5}(?:-\d{4})?$/;
const BLOCK_LINES = 10;

/** The client's own facts stand under their name: in an address, or in the lines of a form about them. */
function readAboutClient(pages: readonly ReadPage[], isClient: IsClient): Field[] {
  // Values are gathered over all pages before any is chosen, since a later page may contradict an
  // earlier one.
  const found: Record<string, Omit<Field, "key">[]> = {};
  for (const page of pages) {
    const lines = page.text.split("\n").map(leftColumn);
    for (const [at, line] of lines.entries()) {
      // Without a label the match fails and value falls back to the whole line, as for a name at
      // the head of an address.
      const [, label, value = line] = /^(?:re:\s*)?([\w ]{3,24}):\s*(\S.*)$/i.exec(line) ?? [];
      const name = label ? nameIn(value) : valueIn(value);
      if (!isClient(name.replace(/,$/, ""))) continue;
      // "Our client: …" heads a letter, not a form about that person.
      if (label && /\b(?:your|our|to|from|attn)\b/i.test(label)) continue;
      // The client's block ends at an empty line or at one that turns to somebody else, so that a
      // following person's phone isn't taken for the client's.
      const end = lines.findIndex((next, place) => place > at && (!next || isAnotherPerson(next)));
      const under = lines.slice(at + 1, Math.min(end < 0 ? lines.length : end, at + 1 + BLOCK_LINES));
      // Facts behind the name in a labelled line come first, and thus win over those in the lines
      // beneath.
      const block = [...(label ? factsBehind(value.slice(name.length)) : []), ...under];
      // The list is made even if nothing was found, which keeps the fields in the order of these
      // calls.
      const add = (key: string, text: string | undefined, quote: string | undefined) => {
        found[key] ??= [];
        if (text && quote) found[key].push({ value: text.trim(), source: sourceOf(page, quote) });
      };
      const having = (pattern: RegExp) => block.find((each) => pattern.test(each));
      // A line that mentions a fax is passed over, even if it has a phone number as well.
      const phone = block.find((each) => PHONE.test(each) && !/\bfax\b/i.test(each));
      add("client.phone", PHONE.exec(phone ?? "")?.[0], phone);
      add("client.email", EMAIL.exec(having(EMAIL) ?? "")?.[0], having(EMAIL));
      // Forms often put the date of birth beside the name, so the name's own line is searched here
      // too.
      const born = [line, ...block].find((each) => BORN.test(each));
      add("client.dateOfBirth", datesIn(BORN.exec(born ?? "")?.[1] ?? "")[0], born);
      const employer = block.find((each) => /^employer:/i.test(each));
      add("client.employer", employer && valueIn(employer.replace(/^employer:\s*/i, "")), employer);
      const address = addressIn(block);
      add("client.address", address, address);
    }
  }
  // One value per key survives, and none where the papers disagree.
  return Object.entries(found).flatMap(([key, values]) => only(key, values));
}

const OWN_FACT = /^(?:(?:(?:home|cell|mobile) )?(?:phone|telephone|tel|cell|mobile)\b|e-?mail\b|\(?\d|\S+@)/i;

/** "…, 14 Elm Street, Washington, DC 20001. Phone (202) 555-0177": up to where the line speaks of something else. */
function factsBehind(text: string): string[] {
  const parts = text.replace(/^[\s,;]+/, "").split(/[;.]\s+/);
  // Cuts at the first part that doesn't begin like a phone, an email or a number; what follows it
  // is dropped even if it has such facts.
  const end = parts.findIndex((part) => !OWN_FACT.test(part));
  return end < 0 ? parts : parts.slice(0, end);
}

const BORN = /\b(?:date of birth|d\.?o\.?b\.?|born)[: ]{1,3}([\w/, -]{8,20}\d)/i;
/**
 * A label of another person, the word for a side in a caption, "Re:" and "Dear" all end the block.
 */
const isAnotherPerson = (line: string) =>
  LABEL_LINES.some(({ pattern }) => pattern.test(line)) || SIDE_AT_END.test(line) || /^\s*(?:re:|dear\b)/i.test(line);

function addressIn(block: readonly string[]): string | undefined {
  const labelled = block.map((line) => /^(?:home )?address:\s*(.+)$/i.exec(line)?.[1]).find(Boolean);
  if (labelled) return valueIn(labelled);
  const street = block.findIndex((line) => STREET.test(line) && !PHONE.test(line));
  // The town may stand in the street's own line, so the search begins there and not one below.
  const town = block.findIndex((line, at) => at >= street && TOWN.test(line));
  // At most one line, such as a suite, may come between street and town.
  if (street < 0 || town < 0 || town - street > 2) return undefined;
  return block
    .slice(street, town + 1)
    .map((line) => line.replace(/,$/, ""))
    .join(", ");
}

const COURT_HEADING =
  /^\s*(?:in the )?((?:united states|superior|circuit|district|county|supreme|family|probate|municipal|state|commonwealth)\b[^\n]*\bcourt\b[^\n]*|[^\n]{0,40}\bcourt\b (?:of|for|in)\b[^\n]*)$/i;
/**
 * Longer names are tried first, or a heading with "West Virginia" would be taken for Virginia.
 */
const STATES = Object.entries(STATE_NAMES).sort(([, a], [, b]) => b.length - a.length);

type Caption = {
  isClients: boolean;
  caseNumber?: Omit<Field, "key">;
  court?: Omit<Field, "key">;
  state?: Omit<Field, "key">;
};

function readCaption(page: ReadPage, isClient: IsClient): Caption[] {
  const lines = page.text.split("\n");
  const parties = captionOf(lines);
  // A page without parties has no caption, so a court or number that it mentions in passing isn't
  // read.
  if (parties.length === 0) return [];
  const top = lines.slice(0, CAPTION_LINES);
  // Searches the uncut lines, because the number usually stands in the right column that
  // leftColumn takes away.
  const [quote = "", number] = CASE_NUMBER.exec(top.join("\n")) ?? [];
  const at = top.findIndex((line) => COURT_HEADING.test(line));
  const next = top[at + 1]?.trim() ?? "";
  // A heading may run over two lines, "SUPERIOR COURT" and then "OF THE …"; the second is joined
  // when it begins with "for", "of" or "in".
  const heading = at < 0 ? undefined : [top[at]?.trim(), ...(/^(?:for|of|in) /i.test(next) ? [next] : [])].join(" ");
  const court = heading && inUsualLetters(heading.replace(/^in the /i, "").replace(/\s+/g, " "), []);
  const state = heading && STATES.find(([, name]) => heading.toLowerCase().includes(name))?.[0];
  return [
    {
      isClients: parties.some(({ name }) => isClient(toName(name) ?? "")),
      ...(number && { caseNumber: { value: number, source: sourceOf(page, quote) } }),
      ...(court && { court: { value: court, source: sourceOf(page, heading) } }),
      ...(state && { state: { value: state.toUpperCase(), source: sourceOf(page, heading) } }),
    },
  ];
}

const DATED = /\bdate of (?:loss|accident|incident|injury|occurrence)\s*:?\s*([\w/, -]{8,24})/i;
/**
 * The date and the event must stand in one stretch without a full stop, at most 200 characters
 * apart. "On or about January 12, 2026, Plaintiff was struck" gives 2026-01-12.
 */
const HAPPENED =
  /\bon or about ([\w/]+(?: \d{1,2}, \d{4})?)[^.]{0,200}?\b(?:struck|hit|injur(?:ed|ies)|collided|collision|crash(?:ed)?|accident|fell|slipped|attacked|exploded)\b/i;

function incidentIn(page: ReadPage): Omit<Field, "key">[] {
  // Line breaks become blanks, so a sentence that wraps can still match.
  const text = page.text.replace(/\s+/g, " ");
  return [DATED, HAPPENED].flatMap((pattern) => {
    const [quote = "", when = ""] = pattern.exec(text) ?? [];
    const [value] = datesIn(when);
    return value ? [{ value, source: sourceOf(page, quote) }] : [];
  });
}

/**
 * The captured number must hold a digit, so "claim number" followed by a plain word gives nothing.
 */
const CLAIM_FIELDS: [string, RegExp][] = [
  ["otherSide.claimNumber", /\bclaim (?:no|number|#)\.?\s*:?\s*([\w-]*\d[\w-]*)/i],
  ["otherSide.policyNumber", /\bpolicy (?:no|number|#)\.?\s*:?\s*([\w-]*\d[\w-]*)/i],
  ["otherSide.policyLimits", /\bpolicy limits?(?: (?:of|are|is))?\s*:?\s*(\$[\d,]+(?:\s*\/\s*\$?[\d,]+)*)/i],
];

/** The other side's insurance: papers in which the client is the insured speak of the client's own. */
function readInsurance(pages: readonly ReadPage[], isClient: IsClient): Field[] {
  // Decided page by page: one that names no insured is kept, and one that names the client as
  // insured is left out.
  const theirs = pages.filter(({ text }) => {
    const insured = /\b(?:insured|policyholder)\s*:\s*(\S.*)/i.exec(text)?.[1];
    return !insured || !isClient(valueIn(insured));
  });
  return CLAIM_FIELDS.flatMap(([key, pattern]) =>
    only(
      key,
      theirs.flatMap((page) => {
        const [quote = "", value] = pattern.exec(page.text) ?? [];
        return value ? [{ value, source: sourceOf(page, quote) }] : [];
      }),
    ),
  );
}
