/** Words that stand in and around names, and what they are worth when two names are compared. */

export const FORMS = new Set(
  (
    "inc incorporated corp corporation co company llc llp lllp lp pllc plc pc pa ltd limited gmbh ag kg sa sas srl spa " +
    "bv nv ab oy as pty pte holding holdings group trust foundation na fsb lc liability partnership professional sarl " +
    "ltda sl oyj kk ooo pjsc coop cooperative cv sab sapi ulc kft zrt sro doo aps tbk bhd sdn lda limitada eurl sasu snc " +
    "kgaa jsc ojsc cjsc zao oao tov fze fzco wll pbc"
  ).split(" "),
);
/** Forms that stand before the name, as in Russia and Mexico. */
export const FORMS_BEFORE = new Set("ooo oao zao pao tov grupo".split(" "));
export const SMALL_WORDS = new Set(
  "the a an and of for in at los las de del della der den von van la le les el et und y".split(" "),
);
/** They begin a family name; "a" and "y" in the middle of a name are initials. */
export const PARTICLES = new Set(
  "de del della der den du da di dos das von van ter ten la le les el al bin ibn ben bint abu mc mac fitz st ste".split(
    " ",
  ),
);
/** Words that stand in many companies' names: alone they make no two of them kin. */
export const COMMON = new Set(
  (
    "first second third united american national general international global state federal city county town new old " +
    "north south east west northern southern eastern western central pacific atlantic bank insurance medical health " +
    "hospital center services service university school department office law states capital"
  ).split(" "),
);
/** What a company does or sells, often left out when people speak of it. */
export const TRADES = new Set(
  (
    "store stores shop shops market markets foods coffee bakery restaurant restaurants hotel hotels airlines motors " +
    "industries enterprises associates partners services solutions systems technologies logistics insurance bank " +
    "realty properties construction plumbing pharmacy supermarket supermarkets railway railroad trucking transportation plan"
  ).split(" "),
);
/** What companies' words are shortened to; the apostrophe of "Int'l" is gone by then. */
export const SHORT_FORMS: Record<string, string> = Object.fromEntries(
  [
    "academy acad",
    "administration admin",
    "agriculture agric",
    "apartments apts apt apartment",
    "avenue ave",
    "boulevard blvd",
    "business bus",
    "capital cap",
    "doctor dr",
    "fort ft",
    "heights hts",
    "mount mt",
    "road rd",
    "square sq",
    "standard std",
    "american am amer",
    "associates assoc assocs",
    "association assn assoc'n",
    "authority auth",
    "automotive auto autom",
    "board bd",
    "brokers broker brokerage",
    "brothers bros",
    "building bldg",
    "casualty cas",
    "center ctr centre cntr",
    "chemical chem chems",
    "commission commn comm",
    "communications commcns commns communication",
    "community cmty",
    "construction constr const",
    "consulting consult",
    "dental dentistry dentist dentists",
    "department dept",
    "development dev devel dvlpmt",
    "distribution distrib distr",
    "district dist",
    "division div",
    "easy ez",
    "education educ",
    "electric elec electrical",
    "engineering engg eng engrg",
    "enterprises ent enter enters enterprise",
    "environmental envtl env",
    "equipment equip eqpt",
    "excavating excavation excavations excavators",
    "exchange exch",
    "federal fed",
    "finance fin financial",
    "foundation found fdn fndn",
    "general gen",
    "government govt",
    "group grp",
    "holdings hldgs hldg holding",
    "homeowners homeowner",
    "hospital hosp",
    "indemnity indem",
    "industries indus ind industry",
    "institute inst",
    "insurance ins assurance",
    "international intl internat",
    "investments inv invs invest investment",
    "laboratories labs lab laboratory",
    "landscaping landscape landscapes landscapers",
    "logistics log",
    "machinery mach",
    "maintenance maint",
    "management mgmt mgt mngmt",
    "manufacturing mfg manuf mfrs",
    "marketing mktg mkt",
    "mechanical mech",
    "metropolitan metro",
    "medical med",
    "memorial meml",
    "mortgage mortg mtg",
    "mountain mtn",
    "municipal mun",
    "mutual mut",
    "national natl nat",
    "northeast ne",
    "northwest nw",
    "organization org organisation",
    "orthopedics orthopedic orthopaedic orthopaedics ortho",
    "partners ptnrs ptrs",
    "partnership pship",
    "pediatrics pediatric paediatric paediatrics",
    "pharmaceuticals pharm pharma pharms pharmaceutical",
    "products prods prod",
    "professional prof",
    "properties props prop property",
    "railroad rr",
    "railway ry",
    "realty rlty",
    "rehabilitation rehab",
    "restaurant rest",
    "savings sav",
    "school sch",
    "service svc serv",
    "services svcs servs",
    "society socy soc",
    "solutions soln solns",
    "southeast se",
    "southwest sw",
    "st saint street",
    "ste sainte",
    "supply sup",
    "systems sys syss system",
    "technologies tech techs technology",
    "telephone tel",
    "theater theatre",
    "township twp",
    "trust tr",
    "transportation transp trans transport",
    "united utd",
    "university univ",
    "utilities util utils utility",
  ]
    .flatMap((line) => {
      const [word = "", ...short] = line.split(" ");
      return short.map((form) => [form, word]);
    })
    .concat([
      ["dmv", "department motor vehicles"],
      ["hoa", "homeowners association"],
      ["jv", "joint venture"],
      ["nj", "new jersey"],
      ["ny", "new york"],
      ["nyc", "new york city"],
      ["nypd", "new york city police department"],
      ["us", "united states"],
      ["usa", "united states"],
    ]),
);
export const TITLES = new Set(
  (
    "mr mrs ms miss mx dr prof professor hon honorable judge justice rev reverend fr sir dame atty attorney mme mlle " +
    "herr frau capt captain lt col sgt cpl maj ofc officer det detective sheriff sister brother father rabbi imam pastor sen gov"
  ).split(" "),
);
/** At the end of a name these are degrees and titles, and no part of it. */
export const DEGREES = new Set(
  "esq esquire md phd jd cpa dds dvm dmd rn lpn llm llb mba edd psyd pharmd dnp".split(" "),
);
/** Some people have these as a name ("Ma", "Do"): only behind a comma or with full stops are they titles. */
export const LETTERS_AFTER = new Set(
  (
    "do dc pa pac np ma ms msc ba bs bsc bsn msn mph mpa msw lcsw lmft lpc lmhc pe ra aia cfa cfp clu od dpm pt dpt ot " +
    "otr slp aprn crna cnm fnp facs facp faan fache ret usn usaf usmc usa sj op osb mp qc kc"
  ).split(" "),
);
export const GENERATIONS: Record<string, string> = {
  sr: "1",
  senior: "1",
  i: "1",
  jr: "2",
  junior: "2",
  ii: "2",
  "2nd": "2",
  iii: "3",
  "3rd": "3",
  iv: "4",
  "4th": "4",
  v: "5",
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

const UNITS =
  "zero one two three four five six seven eight nine ten eleven twelve thirteen fourteen fifteen sixteen seventeen eighteen nineteen".split(
    " ",
  );
const TENS = "twenty thirty forty fifty sixty seventy eighty ninety".split(" ");
const ORDINALS: Partial<Record<string, string>> = {
  one: "first",
  two: "second",
  three: "third",
  five: "fifth",
  eight: "eighth",
  nine: "ninth",
  twelve: "twelfth",
};
const toOrdinal = (word: string) => ORDINALS[word] ?? `${word.replace(/y$/, "ie")}th`;
/** Numbers that some write as figures and others as words: "7-Eleven", "1st National Bank", "21st Century". */
export const SPELLED: Partial<Record<string, string>> = Object.fromEntries(
  Array.from({ length: 100 }, (_, value) => {
    const [ten, unit] =
      value < 20 ? ["", UNITS[value] ?? ""] : [TENS[Math.floor(value / 10) - 2] ?? "", UNITS[value % 10] ?? ""];
    const isRound = value >= 20 && value % 10 === 0;
    const ending = value > 10 && value < 14 ? "th" : (["th", "st", "nd", "rd"][value % 10] ?? "th");
    return [
      [String(value), isRound ? ten : ten + unit],
      [`${value}${ending}`, isRound ? toOrdinal(ten) : ten + toOrdinal(unit)],
    ];
  }).flat(),
);

/** What words stand for behind others: "Pier II" is Pier 2, but one, five and ten are letters as well. */
export const BEHIND: Partial<Record<string, string>> = {
  dot: "department transportation",
  ii: "two",
  iii: "three",
  iv: "four",
  vi: "six",
  vii: "seven",
  viii: "eight",
  ix: "nine",
};

/** Words that hold a sentence together: alone they are no company's initials unless written in capitals. */
export const FILLERS = new Set("am as be by do go he if is it me my no on or so to up us we".split(" "));

/** No family is called so: a name that ends in one of them is an institution's. */
export const INSTITUTIONS = new Set(
  (
    "bank hospital insurance university college school department agency authority association company church clinic " +
    "diocese archdiocese commission district board"
  ).split(" "),
);
/** Nor is any called so: "Green Valley Farms" is no Green Farms with a maiden name. */
export const WORKS = new Set([
  ...TRADES,
  ...(
    "accounting apartments aviation beverages bookkeeping boutique brewery brewing bridal builders cabinetry " +
    "cabinets cafe care catering center childcare cleaners cleaning club consulting contracting contractors " +
    "cooling cosmetics dairy daycare deli demolition dental depot design diner distillery drilling drywall electric " +
    "electronics engineering equipment excavating farms fencing fisheries fitness flooring florist freight funeral garage " +
    "grill grille group gutters gym hardware hauling heating homes hvac insulation jewelers jewelry kitchen " +
    "landscaping laundry living locksmith lumber machinery manufacturing marketing masonry millwork mortuary movers museum " +
    "nurseries nursery nursing office orchards orthodontics painting paving pest pharmaceuticals photography pizza " +
    "poultry printing products ranch recycling remodeling renovations rental rentals repair repairs resort " +
    "restoration retirement rigging roofing sales salon seafood septic siding software storage studio studios supply surveying " +
    "tavern theater theatre tile tire tires tours towers towing trailers upholstery veterinary vineyards welding " +
    "winery wines works"
  ).split(" "),
]);
