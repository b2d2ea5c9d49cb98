/** How papers name a client: by its legal name, state and legal form. */
import type { Client } from "../page/client-facts";

export const ENTITY_FORMS = [
  "corporation",
  "nonprofit corporation",
  "professional corporation",
  "limited liability company",
  "professional limited liability company",
  "limited partnership",
  "limited liability partnership",
  "general partnership",
  "sole proprietorship",
  "trust",
  "estate",
  "government entity",
  "association",
] as const;

/** What is stored stays a choice, also when the list does not know it. */
export const withStored = (options: readonly string[], stored: string | undefined): readonly string[] =>
  stored && !options.includes(stored) ? [stored, ...options] : options;

/** The client as papers name it: "Hartwell Bakehouse LLC, an Ohio limited liability company". */
export function writtenAs(
  client: Pick<Client, "name" | "legalName" | "legalForm" | "stateOfOrganization">,
): string | undefined {
  const { name, legalName, legalForm, stateOfOrganization: state } = client;
  if (!legalForm || !state) return undefined;
  // Utah and the U.S. Virgin Islands begin with the sound of "you".
  const article = /^[aeiou]/i.test(state) && !/^(?:Utah|U\.S\.)/i.test(state) ? "an" : "a";
  return `${legalName || name}, ${article} ${state} ${legalForm}`;
}
