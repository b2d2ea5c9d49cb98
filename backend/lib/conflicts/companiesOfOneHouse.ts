/**
 * Whether two companies are of one house by the name they share: "Quillmark Technologies" and "Quillmark Software".
 * That takes a name which others hardly have: every town has its Summit Roofing and Summit Dental.
 */
import { STATE_NAMES } from "../../../shared/legal/courts/state-names";
import { ORDINARY_FAMILIES } from "./familyNames";
import { FIRST_NAMES } from "./firstNames";
import { COMMON, EVERYDAY, INSTITUTIONS, SHORT_FORMS, TRADES, WORKS } from "./nameWords";

/** What a house calls its companies. A shop or workshop says what it does, and may be any family's of that name. */
const BRANCHES = new Set(
  (
    "america americas capital energy enterprises europe global healthcare hospital industries international " +
    "investments mutual insurance pharmaceuticals software systems technologies united states ventures worldwide " +
    "asia australia canada kingdom latin mexico north south uk"
  ).split(" "),
);

export function areOfOneHouse([house = "", ...rest]: readonly string[], [other, ...others]: readonly string[]) {
  if (house !== other || rest.length === 0 || others.length === 0) return false;
  return [...rest, ...others].every((word) => BRANCHES.has(word)) && isNamed([house]);
}

const CARE = new Set("center clinic community general health hospital medical memorial regional".split(" "));

/** "Pellworth Heating" and "Pellworth Air", or what people call the hospital of a saint. */
export const areNamesakes = (shared: readonly string[], rest: readonly string[]): boolean =>
  isNamed(shared) || (shared.length > 1 && shared[0] === "st" && rest.every((word) => CARE.has(word)));

/** Whether there is a word among them that few others are called by. */
export const isNamed = (words: readonly string[]): boolean =>
  words.some((word) => word.length > 4 && !isOrdinary(word));

/** A word that many names have, of people or of companies. */
export const isOrdinary = (word: string): boolean =>
  [word, word.replace(/s$/, "")].some((each) => IN_MANY_NAMES.some((words) => words.has(each)));

/** After a town or a blue sky many companies are named, a "San Diego Roofing" and a "San Diego Dental". */
export const isOrdinaryBeginning = (words: readonly string[]): boolean =>
  words.length < 3 &&
  words.every((word, place) => {
    const isSaint = place > 0 && /^(?:san|santa)$/.test(words[place - 1] ?? "");
    return isSaint || [word, word.replace(/s$/, "")].some((each) => ORDINARY.some((set) => set.has(each)));
  });

/** "California" is the state, and not short for each of its bakeries. */
export const isState = (words: readonly string[]): boolean => STATES.has(words.join(" "));
const STATES = new Set(Object.values(STATE_NAMES).map((name) => name.toLowerCase()));

const PLACES = new Set([
  ...Object.values(STATE_NAMES).flatMap((name) => name.split(" ")),
  ...(
    "angeles atlanta austin baltimore boston brooklyn buffalo charlotte chicago cincinnati cleveland columbus dallas " +
    "denver detroit diego houston jacksonville jersey louisville manhattan memphis miami milwaukee minneapolis " +
    "nashville oakland omaha orlando philadelphia phoenix pittsburgh portland raleigh richmond sacramento seattle " +
    "tampa tucson tulsa san santa fort worth salt vegas beach grand rapids city sky africa america asia canada china england europe france germany india ireland israel italy " +
    "japan korea london mexico paris scotland spain"
  ).split(" "),
]);

/** Words after which many companies are named that know nothing of each other. */
const POPULAR = new Set(
  (
    "absolute acclaim accent access accurate acorn action active adventure affordable aegis alliance allstar alpha " +
    "alpine amber anchor angel apollo aqua arbor arctic arrow artisan aspen athena atlas aurora avalon aztec badger " +
    "balance bayside beach beacon benchmark birch bluebird bright brilliant bronze cactus canyon cardinal cascade castle " +
    "cedar centennial century certified champion chapel cherry choice citadel citizens clear clover coast coastal colonial " +
    "comfort command compass complete concord condor continental copper coral core corner cornerstone cosmic cottage " +
    "country coyote creative creek crescent crest crossroads crown crystal custom cypress desert diamond direct discovery " +
    "diversified dolphin dragon dream dynamic earth eastside eclipse economy elite emerald empire endeavor enterprise " +
    "essential evergreen evolution excel excellence expert falcon fidelity flagship foothill forest fortress fortune " +
    "forward foundation founders foxfire frontier fusion future galaxy garden gateway gemini general genesis giant glacier " +
    "golden granite great greenway griffin guardian gulf halo harmony harvest haven hawk health heartland hickory highland " +
    "highway hilltop homestead horizon icon ideal imperial impact independence independent infinity innovative insight inspire " +
    "integrity island ivory jade jasper jaguar journey jupiter keystone knight lakeside lakeview landmark lantern laurel leader " +
    "legacy legend lighthouse lincoln lion lotus lucky luna magic magnolia majestic maple marathon marble marine mariner " +
    "master matrix maverick maximum meadow mercury meridian midtown midwest millennium minuteman mission momentum monarch " +
    "monument mustang nature neptune neighborhood network nexus noble northgate northside northstar nova oasis odyssey " +
    "olympic olympus omega omni onyx optimum optima option orange orchard orchid original orion osprey outback pace palace " +
    "palm panther paradise paragon paramount partners patriot peach peak pearl pegasus pelican perfect performance phoenix " +
    "pinnacle plaza platinum polaris polar popular prairie precision preferred prestige priority progressive prosperity " +
    "providence prudential quality quantum quarry quest quick radiant rainbow ranch raven reliable reliance renaissance " +
    "republic rescue resource ridge rising riverside riverview rocket rocky sapphire saturn select sentinel sequoia serenity " +
    "shamrock shield shoreline sierra signature silver skyline southside spartan spectrum spirit spring sterling stellar " +
    "strategic sunbelt sunrise sunset sunshine superb supreme surety synergy target team tech thunder tiger timber titan " +
    "total tower tradition treasure triangle trident trinity triumph tropical trusted twilight twin ultimate ultra unique " +
    "unity universal valor value vanguard vantage vector velocity venture venus vertex veteran victory viking village vintage " +
    "violet vision vista vital walnut warrior wellness westside wildcat wildwood willow windsor wolf wonder world worldwide zenith zephyr"
  ).split(" "),
);

const ORDINARY = [COMMON, TRADES, EVERYDAY, PLACES, POPULAR];

/** What has a short form is written often. */
const SHORTENED = new Set(Object.values(SHORT_FORMS).filter((words) => !words.includes(" ")));
const SHARED = new Set(
  (
    "baptist catholic episcopal evangelical lutheran methodist orthodox presbyterian farmer people teacher firefighter " +
    "bay bear crossing eagle gate glen grove heron lake oak pine place point pond spring street suite view wood"
  ).split(" "),
);
const IN_MANY_NAMES = [...ORDINARY, INSTITUTIONS, WORKS, FIRST_NAMES, ORDINARY_FAMILIES, SHORTENED, SHARED];
