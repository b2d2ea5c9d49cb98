/** Words that stand in and around names, and what they are worth when two names are compared. */

export const FORMS = new Set(
  (
    "inc incorporated corp corporation co company llc llp lllp lp pllc plc pc pa ltd limited gmbh ag kg sa sas srl spa " +
    "bv nv ab oy as pty pte holding holdings group trust foundation na fsb"
  ).split(" "),
);
export const SMALL_WORDS = new Set(
  "the a an and of for in at de del della der den von van la le les el et und y".split(" "),
);
/** They begin a family name; "a" and "y" in the middle of a name are initials. */
export const PARTICLES = new Set("de del della der den du da di dos das von van ter ten la le les el".split(" "));
/** Words that stand in many companies' names: alone they make no two of them kin. */
export const COMMON = new Set(
  (
    "first second third united american national general international global state federal city county town new old " +
    "north south east west northern southern eastern western central pacific atlantic bank insurance medical health " +
    "hospital center services service university school department office law us usa capital"
  ).split(" "),
);
/** What a company does or sells, often left out when people speak of it. */
export const TRADES = new Set(
  (
    "store stores shop shops market markets foods coffee bakery restaurant restaurants hotel hotels airlines motors " +
    "industries enterprises associates partners services solutions systems technologies logistics insurance bank " +
    "realty properties construction plumbing pharmacy supermarket supermarkets"
  ).split(" "),
);
export const SHORT_FORMS: Record<string, string> = {
  intl: "international",
  natl: "national",
  mfg: "manufacturing",
  bros: "brothers",
  assn: "association",
  assoc: "associates",
  dept: "department",
  univ: "university",
  ctr: "center",
  centre: "center",
  svcs: "services",
  svc: "service",
  hosp: "hospital",
  mgmt: "management",
  mgt: "management",
  tech: "technologies",
  technology: "technologies",
  ins: "insurance",
  exch: "exchange",
  constr: "construction",
  dev: "development",
  auth: "authority",
  dist: "district",
  saint: "st",
  props: "properties",
  ent: "enterprises",
};
export const TITLES = new Set(
  "mr mrs ms miss mx dr prof professor hon judge justice rev fr sir dame atty attorney".split(" "),
);
export const DEGREES = new Set("esq esquire md phd jd cpa dds dvm do rn".split(" "));
export const GENERATIONS: Record<string, string> = {
  sr: "1",
  senior: "1",
  i: "1",
  jr: "2",
  junior: "2",
  ii: "2",
  iii: "3",
  iv: "4",
};

/** People and companies are called so, but written small these are ordinary words. */
export const EVERYDAY = new Set(
  (
    "banks best bill black bond brown bush carter case cash chase church cook cost court day fair field fields fisher " +
    "free gold good grant gray green hall hill home hope house hunt judge justice king law little long love major mark " +
    "may page park parks poor power price rich rivers rose rule sharp short small stone street strong summer swift " +
    "wall ward waters west white will winter wise wood woods work young " +
    "advanced allied associated blue bridge business care claim classic community company consumer contract data delta " +
    "digital eagle energy express family farm freedom freight harbor heritage industrial injury iron lake legal liberty " +
    "media metro modern motor mountain oak ocean pioneer premier prime professional property public quality rapid real " +
    "red river royal safe school secure silver smart solar standard star state steel summit sun superior trade traffic " +
    "transport travel tree truck union urban valley vehicle water"
  ).split(" "),
);

const UNITS = "zero one two three four five six seven eight nine ten eleven twelve".split(" ");
const ORDINALS = "first second third fourth fifth sixth seventh eighth ninth tenth eleventh twelfth".split(" ");
const ENDINGS: Record<number, string> = { 1: "st", 2: "nd", 3: "rd" };
/** Numbers that some write as figures and others as words: "7-Eleven", "1st National Bank". */
export const SPELLED: Partial<Record<string, string>> = Object.fromEntries([
  ...UNITS.map((word, value) => [String(value), word]),
  ...ORDINALS.map((word, place) => [`${place + 1}${ENDINGS[place + 1] ?? "th"}`, word]),
]);

/** Words that hold a sentence together: alone they are no company's initials unless written in capitals. */
export const FILLERS = new Set("am as be by do go he if is it me my no on or so to up us we".split(" "));

/** Each line holds names that one person may go by. */
export const NICKNAMES = [
  "alexander aleksandr alexandr alejandro alex sandy sasha",
  "alexandra alex sandra",
  "andrew andy drew",
  "anthony tony",
  "benjamin ben",
  "catherine katherine kathryn cathy kathy kate katie",
  "charles charlie chuck chas",
  "christopher chris",
  "christine christina chris tina",
  "daniel dan danny",
  "david dave",
  "deborah debra debbie deb",
  "donald don",
  "edward ed eddie ted",
  "elizabeth liz beth betty eliza lizzie",
  "francis francisco frank",
  "frederick fred",
  "gregory greg",
  "henry hank harry",
  "jacob jake",
  "george geo",
  "james jim jimmy jamie jas",
  "jennifer jen jenny",
  "john jack johnny jon",
  "jonathan jon",
  "jeffrey geoffrey jeff geoff",
  "joseph joe jose jos",
  "kenneth ken",
  "lawrence larry",
  "louis luis",
  "marc mark",
  "margaret maggie peggy meg marge",
  "martin marty",
  "martha marta marty",
  "matthew matt",
  "michael mike mick",
  "nicholas nick",
  "patricia pat patty trish",
  "patrick pat",
  "peter pete",
  "philip phil",
  "rebecca becky",
  "richard rick dick rich",
  "muhammad mohammed mohamed mohammad muhammed mehmet",
  "robert bob rob bobby bert robt",
  "ronald ron",
  "samuel sam",
  "samantha sam",
  "sean shawn shaun",
  "stephen steven steve",
  "susan sue susie",
  "teresa theresa",
  "theodore ted theo",
  "thomas tom tommy thos",
  "timothy tim",
  "victoria vicky",
  "vincent vince",
  "william bill will billy liam wm",
].map((names) => names.split(" "));

/**
 * First names in their usual spelling: two of them are two people, however alike they look. A spelling that isn't here
 * ("Bryan") counts as a slip of the nearest one that is.
 */
export const FIRST_NAMES = new Set(
  (
    "aaron adam adrian adriana alan alana albert alberta alexander alexandra alfred alice alicia amanda amber amelia amy " +
    "andrea andreas andrew angel angela angelo anna anthony anton antonia antonio arthur austin barbara beatrice benjamin " +
    "bernard bernadette beverly brandon brenda brian briana bruce carl carla carlo carmen carol caroline catherine " +
    "charles charlotte cheryl christian christina christine christopher claude claudia craig cynthia daniel daniela " +
    "danielle david dean deborah denis denise diana donald donna doris dorothy douglas edith edward edwin eileen elaine " +
    "eleanor elena elizabeth ellen emily emma eric erica ernest esther eugene eva evelyn felix florence frances francis " +
    "frank frederick gabriel gabriela gabrielle george georgia georgina gerald geraldine gloria gordon grace gregory " +
    "harold harriet harry heather heidi helen henry herbert howard hugo ingrid irene isaac ivan jack jacob jacqueline " +
    "james jane janet janice jason jean jennifer jessica jill joan john jonathan jorge joseph josepha josephine joshua " +
    "joyce juan juana judith julia julian juliana julie julio julius justin karen karl keith kenneth kevin larry laura " +
    "lawrence leonard leslie linda louis louise lucia luis luisa marc marcus margaret maria marian marie marilyn mario " +
    "marion marjorie mark marlene marta martha martin martina marty mary matthew melanie melissa michael michaela " +
    "michelle monica nancy natalie nathan nicholas nicole norma norman oliver olivia oscar pamela patricia patrick paul " +
    "paula peter philip phyllis rachel ralph raymond rebecca richard robert roberta roberto roger roland ronald rose ruth " +
    "samantha samuel sandra sarah scott sharon simon simone sophia stanley stephanie stephen steven susan sylvia " +
    "teresa terry theodore theresa thomas timothy tina valerie vera vernon veronica victor victoria vincent virginia " +
    "vivian walter wanda wayne wendy william yvonne"
  ).split(" "),
);

/** No family is called so: a name that ends in one of them is an institution's. */
export const INSTITUTIONS = new Set(
  "hospital insurance university college school department agency authority association company church clinic".split(
    " ",
  ),
);
