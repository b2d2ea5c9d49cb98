/** Whether an office belongs to a city or state: who acts against "Marlowe Police Department" acts against the city. */
import type { Company } from "./nameParts";

const AUTHORITIES = new Set("city state town village borough township".split(" "));
const OFFICES = new Set(
  "attorney attorneys board clerk commission council court department fire mayor office police sheriff".split(" "),
);

export const isOfficeOf = (office: Company, authority: Company): boolean => {
  const place = placeOf(authority.words);
  const own = office.words.join(" ");
  if (!place || office.hasForm) return false;
  // Few know whether it is a town, a township or a city.
  if (
    own === place ||
    (authority.words[0] !== "state" && office.words[0] !== "state" && placeOf(office.words) === place)
  ) {
    return true;
  }
  if (own === `mayor ${place}`) return true;
  if (!own.startsWith(`${place} `)) return false;
  const behind = own.slice(place.length + 1).split(" ");
  const [first = "", second = ""] = behind;
  if (behind.length === 1 && AUTHORITIES.has(first)) return true;
  // "Marlowe Parks Department"
  return OFFICES.has(AUTHORITIES.has(first) ? second : first) || OFFICES.has(behind.at(-1) ?? "");
};

/** "Philadelphia" for "City of Philadelphia". */
function placeOf([first = "", ...place]: readonly string[]): string | undefined {
  return AUTHORITIES.has(first) && place.length > 0 ? place.join(" ") : undefined;
}
