import type { Doc, Id } from "../_generated/dataModel";
import { datesIn } from "./manifest";

type Names = NonNullable<Doc<"clientReads">["names"]>;
type Details = NonNullable<Doc<"clientReads">["details"]>;
export type NamesProposal = NonNullable<Names["proposal"]>;
export type DetailsProposal = NonNullable<Details["proposal"]>;
type Source = NamesProposal["parties"][number]["source"];
type Role = NamesProposal["parties"][number]["role"];

export type ReadPage = { documentId: Id<"documents">; page: number; text: string };

const NAME = String.raw`([A-Z][\w.&'’-]*(?:,? (?:[A-Z&][\w.&'’-]*|of|the|and|de|van)){0,7})`;
const SIDES: [Side, RegExp][] = [
  [
    "plaintiff",
    new RegExp(String.raw`${NAME},?\s+(?:an? [\w\s]{3,40},\s+)?(?:Plaintiffs?|Petitioners?|Claimants?)\b`, "g"),
  ],
  ["defendant", new RegExp(String.raw`${NAME},?\s+(?:an? [\w\s]{3,40},\s+)?(?:Defendants?|Respondents?)\b`, "g")],
];
const COUNSEL = /(?:attorneys?|counsel) for (?:the )?(plaintiffs?|petitioners?|claimants?|defendants?|respondents?)/gi;
const ADDRESSEE = new RegExp(String.raw`^Dear (?:Mr|Ms|Mrs|Dr)\.? ${NAME}`, "m");
const INSURER = new RegExp(
  String.raw`\b${NAME} (?:Insurance|Indemnity|Assurance|Casualty)(?: (?:Company|Co\.|Corporation|Group))?`,
  "g",
);
const COMPANY = /\b(?:inc|llc|l\.l\.c|corp|corporation|company|co|ltd|llp|lp|bank|insurance|association)\b\.?/i;

type Side = "plaintiff" | "defendant";
type Found = { name: string; side?: Side; role?: Role; source: Source };

/** Who the papers name, from captions and letters. For whom the firm acts is taken only from its own signature. */
export function readNames(pages: readonly ReadPage[], firmName: string): NamesProposal {
  const found = new Map<string, Found>();
  const note = (name: string, entry: Omit<Found, "name">) => {
    const key = name
      .toLowerCase()
      .replace(/[^a-z0-9]+/g, " ")
      .trim();
    if (key.length > 2 && !found.has(key)) found.set(key, { name, ...entry });
  };
  for (const page of pages) {
    const text = page.text.replace(/[ \t]+/g, " ");
    const source = (quote: string): Source => ({
      documentId: page.documentId,
      page: page.page,
      quote: quote.replace(/\s+/g, " ").trim().slice(0, 200),
    });
    for (const [side, pattern] of SIDES) {
      for (const [quote, name = ""] of text.matchAll(pattern)) note(cleanName(name), { side, source: source(quote) });
    }
    for (const [quote] of text.matchAll(INSURER)) note(cleanName(quote), { role: "insurer", source: source(quote) });
    const [quote, addressee] = ADDRESSEE.exec(text) ?? [];
    if (quote && addressee) note(cleanName(addressee), { role: "other", source: source(quote) });
  }
  const ourSide = pages.map((page) => sideOfFirm(page.text, firmName)).find((side) => side !== undefined);
  const parties = [...found.values()].map(({ name, side, role, source }) => ({
    name,
    role: role ?? (ourSide ? (side === ourSide ? ("client" as const) : ("adverse" as const)) : ("other" as const)),
    source,
  }));
  const client = parties.find((party) => party.role === "client");
  const candidate = client ? undefined : parties.find((party) => party.role === "other");
  const person = (party: (typeof parties)[number]) => ({ name: party.name, basis: party.source });
  return { ...(client && { client: person(client) }), ...(candidate && { candidate: person(candidate) }), parties };
}

const cleanName = (name: string) =>
  name
    .replace(/^(?:In the Matter of|IN RE|The) /i, "")
    .replace(/\s+/g, " ")
    .replace(/[\s,.]+$/, "");

/** For which side a signature block with the firm's name in it speaks. */
function sideOfFirm(text: string, firmName: string): Side | undefined {
  for (const match of text.matchAll(COUNSEL)) {
    const around = text.slice(Math.max(0, match.index - 600), match.index + 600).toLowerCase();
    if (around.includes(firmName.toLowerCase()))
      return /^(?:def|resp)/i.test(match[1] ?? "") ? "defendant" : "plaintiff";
  }
  return undefined;
}

const FIELDS: [string, RegExp][] = [
  ["client.email", /\b[\w.+-]+@[\w-]+\.[\w.-]*\w\b/],
  ["client.phone", /(?:phone|tel|cell|mobile)[.: ]{1,4}(\(?\d{3}\)?[ .-]?\d{3}[ .-]\d{4})/i],
  ["client.dateOfBirth", /(?:date of birth|d\.?o\.?b\.?)[: ]{1,3}([\w/, -]{8,20}\d)/i],
  ["matter.caseNumber", /(?:case|civil action|index|docket) no\.?:? ?([\w:.-]*\d[\w:.-]*)/i],
  [
    "matter.court",
    /\b(?:in the )?((?:united states|circuit|superior|district|county|supreme|family)[ \w]{0,60}court[^\n]{0,80})/i,
  ],
  ["otherSide.claimNumber", /claim (?:no\.?|number|#):? ?([\w-]*\d[\w-]*)/i],
  ["otherSide.policyNumber", /policy (?:no\.?|number|#):? ?([\w-]*\d[\w-]*)/i],
];
const INCIDENT = /(?:on or about|date of (?:loss|accident|incident|injury)[: ]{1,3})([\w/, -]{8,24})/i;

/** What the papers tell of the client and the case, for a person to check. */
export function readDetails(pages: readonly ReadPage[], clientName: string, firmName: string): DetailsProposal {
  const fields: DetailsProposal["fields"] = [];
  const add = (key: string, value: string, page: ReadPage, quote: string) => {
    const source = { documentId: page.documentId, page: page.page, quote: quote.replace(/\s+/g, " ").trim() };
    fields.push({ key, value: value.trim(), source });
  };
  for (const [key, pattern] of FIELDS) {
    const page = pages.find((each) => pattern.test(each.text));
    const [quote = "", value = quote] = page ? (pattern.exec(page.text) ?? []) : [];
    if (!page || !value) continue;
    const shown = key === "client.dateOfBirth" ? datesIn(value)[0] : value;
    if (shown) add(key, shown, page, quote);
  }
  const incident = pages.find((page) => datesIn(INCIDENT.exec(page.text)?.[1] ?? "").length > 0);
  const [quote = "", day = ""] = incident ? (INCIDENT.exec(incident.text) ?? []) : [];
  if (incident) add("matter.incidentDate", datesIn(day)[0] ?? "", incident, quote);

  const { parties } = readNames(pages, firmName);
  const others = parties.filter((party) => party.name.toLowerCase() !== clientName.toLowerCase());
  const adverse = others.find((party) => party.role === "adverse") ?? others.find((party) => party.role === "other");
  const text = pages.map((page) => page.text).join("\n");
  const caseNumbers = new Set(
    [...text.matchAll(/(?:case|civil action) no\.?:? ?([\w:.-]*\d[\w:.-]*)/gi)].map(([, number]) =>
      number?.toLowerCase(),
    ),
  );
  return {
    fields,
    suggested: {
      matterName: adverse ? `${clientName} v. ${adverse.name}` : clientName,
      ...(incident && { matterType: "pi" }),
      ...(/united states district court/i.test(text)
        ? { courtSystem: "federal" }
        : fields.some((field) => field.key === "matter.court") && { courtSystem: "state" }),
      ...(/\b(?:diagnosis|medical records|treatment plan|radiology)\b/i.test(text) && { medicalRecords: true }),
    },
    parties: [
      { name: clientName, role: "client", entityType: entityTypeOf(clientName) },
      ...others.map((party) => ({ ...party, entityType: entityTypeOf(party.name) })),
    ],
    client: { name: clientName },
    ...(caseNumbers.size > 1 && { multipleMatters: "The files carry more than one case number." }),
  };
}

const entityTypeOf = (name: string) => (COMPANY.test(name) ? ("organization" as const) : ("individual" as const));
