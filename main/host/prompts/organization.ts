/** The firm or the company as it describes itself. */
import type { OrgProfile } from "../context/prompt-context";
import { companySitesBlock } from "./websites";

export function orgProfileBlock(profile: OrgProfile | undefined, briefPath?: string): string {
  // The empty string makes the surrounding prompt treat the profile as not given, so no heading
  // appears without facts under it.
  if (!profile || !hasOrgProfileFacts(profile)) return "";
  const isCompany = profile.kind === "company";
  // Background and website brief begin with a line break of their own, which sets them off from
  // the facts by a blank line after the join.
  return [
    ...(isCompany
      ? [
          "## THE COMPANY — PROFILE (background for every matter)",
          "The legal department's one record of the company (Company → Settings).",
        ]
      : [
          "## THE FIRM — PROFILE (background for every matter)",
          "The firm's one record of itself (Firm admin → General and Offices).",
        ]),
    `Known context on every matter: don't ask the user for anything stated here, and don't copy it into a playbook. Use it when a document needs ${isCompany ? "the company's" : "the firm's"} name, address or website. It is the organization's own information, not a source to cite.`,
    ...factLines(profile),
    ...(profile.background ? [`\nBackground (from the legal department):\n${profile.background}`] : []),
    ...(profile.brief ? [`\n${companySitesBlock(profile.brief, briefPath)}`] : []),
  ].join("\n");
}

/** A name alone tells the assistant nothing. */
export function hasOrgProfileFacts(profile: OrgProfile): boolean {
  // The name and the kind are left out of the test on purpose of the rule above: neither would
  // justify a section.
  const { state, industry, email, background, brief } = profile;
  const lists = [profile.aliases, profile.practiceAreas, profile.websites, profile.addresses, profile.phones];
  // One filled field or one list with an entry is enough. The lists are read for their length, so
  // they must be arrays, even if empty.
  return Boolean(state || industry || email || background || brief) || lists.some((list) => list.length > 0);
}

function factLines(profile: OrgProfile): string[] {
  const isCompany = profile.kind === "company";
  const { name, state, aliases, industry, practiceAreas, websites, addresses, phones, email } = profile;
  // Addresses and phones give one line per entry, the other facts a single line each. A firm's
  // main office "Tampa" at "1 Main St" and "Suite 2" on two lines, noted as "mail only", becomes:
  // Tampa (primary office): 1 Main St, Suite 2 (mail only). Practice areas are stored with
  // underscores, so "personal_injury" prints as "personal injury".
  const facts: [label: string, value: string | undefined][] = [
    [isCompany ? "Company" : "Firm", name],
    [isCompany ? "Based in" : "Primary state", state],
    ["Also known as", aliases.join(", ")],
    ["Industry", industry],
    ["Practice areas", practiceAreas.join(", ").replaceAll("_", " ")],
    [websites.length > 1 ? "Websites" : "Website", websites.join(", ")],
    ...addresses.map(({ label, main, value, notes }): [string, string] => [
      isCompany ? `${main ? "Main" : label} address` : `${label}${main ? " (primary office)" : ""}`,
      value.replace(/\s*\n\s*/g, ", ") + (notes ? ` (${notes})` : ""),
    ]),
    ...phones.map(({ label, number, extension }): [string, string] => [
      `${label} phone`,
      number + (extension ? ` ext. ${extension}` : ""),
    ]),
    ["Email", email],
  ];
  // An empty list has been joined to an empty string by now, so it is dropped here just like a
  // missing value.
  return facts.flatMap(([label, value]) => (value ? [`${label}: ${value}`] : []));
}
