/** The case-law service's names for courts, found from how a court is cited: "Fla. 4th DCA", "11th Cir.", "S.D.N.Y.". */
import { HttpError } from "../../../http";

/** State, its usual abbreviation, its highest court, and the courts below that publish opinions. */
const STATES = [
  ["al", "Ala.", "ala", "alactapp alacivapp alacrimapp"],
  ["ak", "Alaska", "alaska", "alaskactapp"],
  ["az", "Ariz.", "ariz", "arizctapp"],
  ["ar", "Ark.", "ark", "arkctapp"],
  ["ca", "Cal.", "cal", "calctapp calappdeptsuper"],
  ["co", "Colo.", "colo", "coloctapp"],
  ["ct", "Conn.", "conn", "connappct connsuperct"],
  ["de", "Del.", "del", "delch delsuperct"],
  ["dc", "D.C.", "dc", ""],
  ["fl", "Fla.", "fla", "fladistctapp"],
  ["ga", "Ga.", "ga", "gactapp"],
  ["hi", "Haw.", "haw", "hawapp"],
  ["id", "Idaho", "idaho", "idahoctapp"],
  ["il", "Ill.", "ill", "illappct"],
  ["in", "Ind.", "ind", "indctapp indtc"],
  ["ia", "Iowa", "iowa", "iowactapp"],
  ["ks", "Kan.", "kan", "kanctapp"],
  ["ky", "Ky.", "ky", "kyctapp"],
  ["la", "La.", "la", "lactapp"],
  ["me", "Me.", "me", ""],
  ["md", "Md.", "md", "mdctspecapp"],
  ["ma", "Mass.", "mass", "massappct"],
  ["mi", "Mich.", "mich", "michctapp"],
  ["mn", "Minn.", "minn", "minnctapp"],
  ["ms", "Miss.", "miss", "missctapp"],
  ["mo", "Mo.", "mo", "moctapp"],
  ["mt", "Mont.", "mont", ""],
  ["ne", "Neb.", "neb", "nebctapp"],
  ["nv", "Nev.", "nev", "nevapp"],
  ["nh", "N.H.", "nh", ""],
  ["nj", "N.J.", "nj", "njsuperctappdiv njtaxct"],
  ["nm", "N.M.", "nm", "nmctapp"],
  ["ny", "N.Y.", "ny", "nyappdiv nyappterm nysupct"],
  ["nc", "N.C.", "nc", "ncctapp"],
  ["nd", "N.D.", "nd", "ndctapp"],
  ["oh", "Ohio", "ohio", "ohioctapp"],
  ["ok", "Okla.", "okla", "oklacivapp oklacrimapp"],
  ["or", "Or.", "or", "orctapp"],
  ["pa", "Pa.", "pa", "pasuperct pacommwct"],
  ["pr", "P.R.", "prsupreme", "prapp"],
  ["ri", "R.I.", "ri", ""],
  ["sc", "S.C.", "sc", "scctapp"],
  ["sd", "S.D.", "sd", ""],
  ["tn", "Tenn.", "tenn", "tennctapp tenncrimapp"],
  ["tx", "Tex.", "tex", "texapp texcrimapp"],
  ["ut", "Utah", "utah", "utahctapp"],
  ["vt", "Vt.", "vt", ""],
  ["va", "Va.", "va", "vactapp"],
  ["wa", "Wash.", "wash", "washctapp"],
  ["wv", "W. Va.", "wva", "wvactapp"],
  ["wi", "Wis.", "wis", "wisctapp"],
  ["wy", "Wyo.", "wyo", ""],
] as const;

const plain = (text: string) => text.toLowerCase().replace(/[^a-z\d]/g, "");
/** A longer abbreviation first: "Wash." before "W. Va.", "Miss." before "Mi.". */
const BY_NAME = STATES.map(([code, name, highest, others]) => {
  return { code, name: plain(name), highest, others: others.split(" ").filter(Boolean) };
}).sort((a, b) => b.name.length - a.name.length);
const FEDERAL = /^(?:scotus|ca\d{1,2}|cadc|cafc|uscfc|tax|[a-z]{2}[nsewmc]?[db])$/;

/** `ids` where they can be listed; `fits` tells for every court. */
export type CourtChoice = { ids: string[]; fits: (courtId: string) => boolean };

export function readCourt(court: string): CourtChoice {
  const text = plain(court);
  if (text === "us" && !court.includes(".")) return { ids: [], fits: (id) => FEDERAL.test(id) };
  const ids = idsOf(text, court);
  if (ids.length === 0) throw new HttpError(400, `The court "${court}" is not known here.`, "unsupported_key");
  return { ids, fits: (id) => ids.includes(id) };
}

function idsOf(text: string, court: string): string[] {
  if (text === "us" || text === "scotus") return ["scotus"];
  const circuit = /^(\d{1,2})(?:st|d|nd|rd|th)cir/.exec(text)?.[1];
  if (circuit) return [`ca${circuit}`];
  if (text === "dccir") return ["cadc"];
  if (text === "fedcir") return ["cafc"];
  const byCode = /^[a-z]{2}$/.test(court) && BY_NAME.find(({ code }) => code === text);
  if (byCode) return [byCode.highest, ...byCode.others];
  // "S.D.N.Y." begins as South Dakota does.
  const [, isBankruptcy, part = "", name] = /^(bankr)?([nsewmc]?)d([a-z]+)$/.exec(text) ?? [];
  const district = BY_NAME.find((state) => state.name === name || plain(state.code) === name);
  if (district) return [`${district.code}${part}${isBankruptcy ? "b" : "d"}`];
  const state = BY_NAME.find((each) => text.startsWith(each.name));
  if (!state) return [];
  const isHighest = text === state.name || /^(?:sup|supreme)(?:ct|court)?$/.test(text.slice(state.name.length));
  return isHighest || state.others.length === 0 ? [state.highest] : state.others;
}
