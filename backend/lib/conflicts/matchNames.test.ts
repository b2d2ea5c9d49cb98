/*
 * Pairs of names are run through the matcher to fix which of them a conflict check takes for one
 * party and which it keeps apart. Pairs that belong together must also share a key, because
 * `findNamesakes` reads filed names by key and only then hands them to the matcher. A snapshot
 * ties the keys to their version, and the last table looks for a known name within a sentence. No
 * test needs a database or leaves anything behind for another, so a new example is simply one more
 * row in the table where it belongs.
 */
import { describe, expect, test } from "vitest";
import { createConflictMatcher, createNameFinder } from "./matchNames";
import { KEYS_VERSION, keysOfName } from "./nameKeys";

/**
 * The name asked for comes first and the one on file second, as in `findNamesakes`, which builds
 * one matcher for each name asked and applies it to each candidate. The result is a hit with its
 * score and kind, or undefined when the two are kept apart.
 */
const find = (asked: string, name: string, aliases?: string[]) => createConflictMatcher(asked)({ name, aliases });

// A miss here would mean a conflict that nobody is told of, so the rows reach far: legal forms,
// initials, nicknames, other alphabets, several people in one name. Being alike doesn't carry over
// from one pair to the next. Anna Miller and Anna Jones are each found as Anna Miller-Jones, yet
// the table further down keeps the two of them apart.
describe("a careful clerk finds", () => {
  // Each row becomes a test of its own with both names in its title, so a failure says at once
  // which pair broke. Which of the two stands first makes no difference, as the test tries both
  // orders. When a rule is loosened for a new row here, its nearest counterpart belongs in the
  // table of pairs to be passed over.
  test.each([
    // Companies and what is written behind them
    ["Ostrava Inc", "Ostrava Incorporated"],
    ["Ostrava Milling Co.", "The Ostrava Milling Company, L.L.C."],
    ["Alder-Quay LLC", "Alderquay"],
    ["Smith & Sons", "Smith and Sons, Ltd."],
    ["Harlow Freight", "Harlow Freight Lines, Inc."],
    ["Kern Delta Land Company", "Kern Delta Farming Co."],
    ["AT&T", "AT&T Mobility LLC"],
    ["JPMorgan Chase", "J.P. Morgan Chase & Co."],
    ["U.S. Bank, N.A.", "US Bank"],
    ["US Bank", "U.S. Bank National Association"],
    ["JPMorgan Chase Bank, N.A.", "J.P. Morgan Chase & Co."],
    ["Farmers Ins. Exch.", "Farmers Insurance Exchange"],
    ["李記飯店", "李記飯店有限公司"],
    ["McDonald's", "Mc Donalds Corporation"],
    ["IBM", "International Business Machines Corp."],
    ["I.B.M. Corporation", "IBM"],
    ["St. Mary's Hosp.", "Saint Marys Hospital"],
    ["Kern County", "County of Kern"],
    ["Kern County Sheriff's Department", "County of Kern"],
    ["The Regents of the University of California", "University of California"],
    ["GE", "General Electric Company"],
    ["Norvele Group plc", "Norvelle Group"],
    ["Müller GmbH", "Mueller"],
    ["Wal-Mart Stores, Inc.", "Walmart Inc."],
    ["Wal-Mart Stores", "Walmart"],
    ["Hartwell Bakery", "Hartwell"],
    ["P&G", "Procter & Gamble"],
    ["P & G", "The Procter & Gamble Company"],
    ["GE Capital", "General Electric Capital Corp."],
    ["DOJ", "Department of Justice"],
    ["Seven Eleven", "7-Eleven, Inc."],
    ["7-11", "Seven-Eleven"],
    ["3M Company", "Three M"],
    ["1st National Bank", "First National Bank, N.A."],
    ["Sainsburys", "Sainsbury's"],
    ["Sainsburys Supermarkets Ltd", "Sainsbury’s"],
    ["J Sainsbury plc", "Sainsbury's"],
    ["Macy's", "R.H. Macy & Co."],
    ["Quillmark Technologies, Inc.", "Quillmark Software GmbH"],
    ["Castellano Roofing LLC", "Robert Castellano Roofing"],
    ["Raven Bank", "Royal Raven Bank"],
    ["Kettleburn Brewing Co.", "Kettleburn Brewery"],
    ["St. Aldric Parish School", "Saint Aldric School"],
    ["Acme-Dorrance Joint Venture", "Dorrance Acme JV"],
    ["Zenobia S. de R.L. de C.V.", "Zenobia"],
    ["Belmonte Sp. z o.o.", "Belmonte"],
    ["ООО «Северный Ветер»", "Severny Veter LLC"],
    // Shortened, and spelled otherwise
    ["Bruckner", "Brückner & Sons Builders, L.L.C."],
    ["Bruckner & Sons", "Brückner & Sons Builders, L.L.C."],
    ["Bruckner Builders", "Brückner & Sons Builders, L.L.C."],
    ["Hartwel", "Hartwell Bakehouse LLC"],
    ["Harbor Pt. Condominium Assoc.", "Harbor Point Condominium Association, Inc."],
    ["Jackson Constr.", "Jackson Construction Group LLC"],
    ["Harbor Pt Condo", "Harbor Point Condominium Association"],
    ["Ferro Concrete", "Ferro Ready-Mix Concrete Corp."],
    ["De La Cruz Drywall", "Delacruz Drywall LLC"],
    ["Board of Managers of Quayside Condominium", "Quayside Condominium"],
    ["Council of Unit Owners of Quayside Condominium", "Quayside Condo Assn., Inc."],
    // Public bodies
    ["City of Marlowe", "Marlowe City Council"],
    ["Marlowe Police Dept.", "City of Marlowe"],
    ["State of Ohio", "Ohio Department of Transportation"],
    ["Denby ISD", "Denby Independent School District"],
    ["Board of Education of the City of Dayton", "Dayton Board of Education"],
    ["Department of Health, State of Iowa", "Iowa Dept. of Health"],
    ["U.S. Environmental Protection Agency", "EPA"],
    ["U.S. Postal Service", "USPS"],
    ["St. Anne's Church", "Church of St. Anne"],
    ["Diocese of Marlowe", "Roman Catholic Diocese of Marlowe"],
    ["Teamsters Local No. 455", "International Brotherhood of Teamsters, Local 455"],
    // Trade names
    ["Lamont Bakery", "Hartwell Holdings LLC d/b/a Lamont Bakery"],
    ["Margaret Hartwell dba Hartwell Bakehouse", "Hartwell Bakehouse LLC"],
    ["John Smith", "John Smith Plumbing LLC"],
    // Persons
    ["Smith, John", "John Smith"],
    ["J. Smith", "John Smith"],
    ["John Q. Smith", "John Smith"],
    ["Robert Oppenheimer", "J. Robert Oppenheimer"],
    ["Bob Brown", "Robert Brown"],
    ["Wm. Brown", "William Brown"],
    ["Mohammed Aziz", "Muhammad Aziz"],
    ["José Núñez", "Jose Nunez"],
    ["محمد علي", "محمد العلي"],
    ["Søren Østergård", "Soeren Oestergaard"],
    ["Jürgen Müller", "Jurgen Muller"],
    ["Sean O’Keane", "Sean O'Keane"],
    ["Dr. Amara Nwosu, MD", "Amara Nwosu"],
    ["Ludwig van der Berg", "Ludwig Vanderberg"],
    ["Mara Veldt", "Mara Velt"],
    ["Bryan Cole", "Brian Cole"],
    ["Marc Cole", "Mark Cole"],
    ["Frances Ann Miller", "Francis Ann Miller"],
    ["Smith John", "John Smith"],
    ["Ms. Reyes", "Elena Reyes"],
    ["Ms. Reyes", "Elena A. Reyes"],
    ["Reyes, Elena Y.", "Elena Reyes"],
    ["Wei Li", "Li Wei"],
    ["Li Xiaoming", "Xiao-Ming Li"],
    ["O Brien, Conor", "Conor O'Brien"],
    ["John O Smith", "John Smith"],
    ["John A. Smith, P.C.", "John Smith"],
    // One name with several people in it, or with somebody behind it
    ["Robert and Mary Smith", "Mary Smith"],
    ["Robert and Mary Smith", "Robert Smith"],
    ["Smith, Robert & Mary", "Mary Smith"],
    ["Mr. and Mrs. Robert Smith", "Robert Smith"],
    ["Robert Smith and Mary Jones", "Mary Jones"],
    ["Robert Smith and his wife Mary Smith", "Mary Smith"],
    ["Robert A. and Mary B. Smith", "Robert Smith"],
    ["Robert A. and Mary B. Smith", "Mary Smith"],
    ["Mr. and Mrs. Smith", "Mary Smith"],
    ["The Robert and Mary Smith Revocable Living Trust", "Mary Smith"],
    ["In re: Marriage of Smith and Jones", "Robert Smith"],
    ["Unknown Heirs of Robert Smith", "Robert Smith"],
    ["Estate of Robert Smith", "Robert Smith"],
    ["The Estate of Robert and Mary Smith", "Mary Smith"],
    ["Mary Jones, as Executor of the Estate of Robert Smith", "Robert Smith"],
    ["Mary Jones, as Executor of the Estate of Robert Smith", "Mary Jones"],
    ["Lucy Veldt, a minor, by and through her guardian Anna Veldt", "Anna Veldt"],
    ["Robert Smith, deceased", "Smith, Robert"],
    ["Robert Smith, Trustee of the Smith Family Trust", "Robert Smith"],
    ["Probate of Robert Smith", "Robert Smith"],
    ["Mary Jones, surviving spouse of Robert Smith", "Robert Smith"],
    ["Quill Mutual as subrogee of Robert Smith", "Smith, Robert"],
    ["Quill Mutual a/s/o Zorin Software, Inc.", "Zorin Software"],
    ["Veltrix Corp., successor by merger to Zorin Software", "Zorin Software, Inc."],
    ["Veltrix Corp., as successor-in-interest to Zorin Software", "Veltrix"],
    ["Gorlick Tire, a division of Amberstone Inc.", "Amberstone"],
    ["Veltrix Corp. (previously known as Zorin Software)", "Zorin Software"],
    ["4471 Ontario Inc. o/a Crestline Auto Body", "Crestline Auto Body"],
    // Married names
    ["Anna Miller", "Anna Miller-Jones"],
    ["Anna Jones", "Anna Miller-Jones"],
    ["Anna Miller", "Anna Miller Jones"],
    ["Anna Miller", "Anna Jones (née Miller)"],
    ["Gabriel García", "Gabriel García Márquez"],
    // Degrees, titles and nicknames
    ["Gerald T. Adams, M.D.", "Gerald Adams"],
    ["Adams, Gerald T., M.D., Ph. D.", "Jerry Adams"],
    ["Marisol Vega, R.N., BSN", "Marisol Vega"],
    ["Smith, J.D.", "John Smith"],
    ["Rev. Thomas O'Malley", "Tom OMalley"],
    ["Ray Castellano", "Raymond Castellano"],
    ["Barb Quill", "Barbara Quill"],
    ["Elizabeth (Betsy) Crane", "Betsy Crane"],
    ['John Edward "Skip" Bayliss III', "Skip Bayliss"],
    ["William Bradley Pitt", "Brad Pitt"],
    ["TJ Blackwell", "Theodora Jane Blackwell"],
    ["Vish Iyer", "Vishwanath Iyer"],
    ["María del Carmen Ruiz", "Carmen Ruiz"],
    // Spellings, slips and other alphabets
    ["Hoffmann, Karl", "Carl Hofman"],
    ["Yevgeny Sorokin", "Evgeny Sorokin"],
    ["Jonh Castellano", "John Castelano"],
    ["JackMahoney", "Jack Mahoney"],
    ["Mary Ann Foley", "Maryann Foley"],
    ["Abdulaziz bin Salman Al Otaibi", "Abdul Aziz Alotaibi"],
    ["Diane Maire Prentiss", "Diane Marie Prentiss"],
    ["Ian Mac Gregor", "Ian McGregor"],
    ["Patrick St. John", "Pat Saint John"],
    ["Brian O'Reilly", "Bryan Reilly"],
    ["Иван Петров", "Ivan Petrov"],
    ["Дмитрий Щербаков", "Dmitri Scherbakov"],
    ["يوسف الخطيب", "Yousef Al-Khatib"],
    ["משה רוזנברג", "Moshe Rosenberg"],
    ["יצחק רבין", "Yitzhak Rabin"],
    ["Γιώργος Παπαδόπουλος", "George Papadopoulos"],
    ["王小明", "Xiaoming Wang"],
    ["Hsu Chih-ming", "Zhiming Xu"],
    ["Nguyễn Thị Hoa", "Hoa Nguyen"],
    ["박지훈", "Park Ji-hoon"],
    // Abbreviations of companies
    ["Thornbury Int'l Freight", "Thornbury International Freight LLC"],
    ["Thornbury Carriers Limited Liability Company", "Thornbury Carriers, Inc."],
    ["Northeast Reg'l Transp. Auth.", "Northeast Regional Transportation Authority"],
    ["Lakeside Apts.", "Lakeside Apartments, LLC"],
    ["FedEx", "Federal Express Corporation"],
    ["Delta", "Delta Air Lines, Inc."],
    ["AcmeTech Solutions", "Acme Tech Solutions"],
    ["Tillman's Hardware Store", "Tillman Hardware"],
    ["Kwik Fix Auto Repair", "Quick Fix Auto Repair"],
    ["S. Pac. Transp. Co.", "Southern Pacific Transportation Company"],
    ["PepsiCo", "Pepsi Co."],
    ["21st Century Movers", "Twenty-First Century Movers"],
    ["City of Philadelphia", "Philadelphia"],
    // Father and son
    ["John Smith", "John Smith, Jr."],
    ["John Smith Sr.", "John Smith Jr."],
    ["John Smith III", "Smith, John, Sr."],
  ])("%s as %s, whichever is on file", (a, b) => {
    // Only the fact of a hit is checked, not its score or kind, so the scores can be tuned without
    // touching these rows.
    expect(find(a, b)).toBeDefined();
    // The matcher is built from one name and applied to the other, so the two directions could
    // come out differently. Either can happen in practice: the firm may have the short "Hartwell"
    // on file and be asked about "Hartwell Bakery", or the other way round.
    expect(find(b, a)).toBeDefined();
    // Else the check wouldn't read the name at all.
    const keys = keysOfName(a);
    // One key in common is enough, but it has to be the same string, since the index is asked for
    // equal keys and knows no likeness. A pair can pass both expectations above and fail here;
    // then the keys need widening, not the matcher. Sharing a key works both ways, so this needs
    // no second direction.
    expect(keysOfName(b).some((key) => keys.includes(key))).toBe(true);
  });
});

// Too many false hits would bury the real ones, so these pairs lie as close as possible to some
// that are found. John A. Smith and John B. Smith contradict each other, while John Q. Smith is
// found as John Smith, who has no initial to contradict. Francis and Frances Miller are two
// people, but with Ann as a middle name in both, the different letter is taken for a slip.
describe("and passes over", () => {
  // Many rows share a word that says little by itself: a town, a trade, a surname, or "First
  // National". The last row covers names of which nothing is left to compare: an empty one and a
  // bare "Esq." must not match each other.
  test.each([
    ["John Smith", "Jane Smith"],
    ["Michael Jones", "Michelle Jones"],
    ["Paul Jones", "Paula Jones"],
    ["Mark Jones", "Mary Jones"],
    ["Marty Jones", "Mary Jones"],
    ["Francis Miller", "Frances Miller"],
    ["Marian Cole", "Marion Cole"],
    ["Jean Paul", "Paul Jean"],
    ["John A. Smith", "John B. Smith"],
    ["Robert James Smith", "James Smith"],
    ["Nguyen Thi Hoa", "Nguyen Thi Lan"],
    ["Suite 2499 LLC", "Suite 2498 LLC"],
    ["Robert Martin", "Robert Morton"],
    ["Mary Hall", "Mary Hill"],
    ["David Harris", "David Harrison"],
    ["Ji-hoon Park", "Ji-min Park"],
    ["Green Valley Farms", "Green Hills Farms"],
    ["Carlos Dominguez Painting", "Carlos Rodriguez Painting"],
    ["San Diego Roofing Inc.", "San Diego Dental Group"],
    ["Liberty Holdings LLC", "Liberty Summit Plumbing Co."],
    ["New York Life Insurance Co.", "New York Times Company"],
    ["JS", "John Smith"],
    ["St. Mary's Hospital", "St. Joseph's Hospital"],
    ["Blue Cross of California", "Blue Shield of California"],
    ["Lena Kovac", "Lina Kavich"],
    ["John Smith", "John Smythson"],
    ["Anna Miller", "Anna Jones"],
    ["Smith Plumbing Inc.", "Smith Roofing Inc."],
    ["First National Bank", "First National Insurance"],
    ["First State Bank", "Second State Bank"],
    ["City of Springfield", "City of Shelbyville"],
    ["Bank of America", "Bank of Montreal"],
    ["General Motors Corp.", "General Mills, Inc."],
    ["The Company, Inc.", "The Corporation"],
    ["Acme Foods LLC", "Zenith Foods LLC"],
    ["Estate of Robert Smith", "Estate of Mary Smith"],
    ["Robert and Mary Smith", "Robert and Mary Jones"],
    ["Quill Mutual a/s/o Robert Smith", "Zorin Casualty a/s/o Mary Smith"],
    ["Veltrix Corp., successor by merger to Zorin Software", "Merger Partners LLC"],
    ["Guardian Life Insurance Company", "Metropolitan Life Insurance Company"],
    ["Smith & Sons", "Jones & Sons"],
    ["Smith & Sons Plumbing", "Smith Bros. Plumbing"],
    ["Board of Managers of Quayside Condominium", "Board of Managers of Marlowe Condominium"],
    ["Cedar Roofing", "Cedar Commercial Roofing LLC"],
    ["David Harris", "David Harrison Construction LLC"],
    ["Robert Brown", "Robert Browning Roofing"],
    ["James Ward", "James Wardlow Plumbing"],
    ["Maria Rose", "Maria Rosetti Bakery LLC"],
    ["O'Connell Roofing", "O'Donnell Roofing Supply LLC"],
    ["Smith Family Trust", "Mary Smith"],
    ["AT&T", "T-Mobile US, Inc."],
    ["Jane", "Jane Smith"],
    ["Capital Couriers, Inc.", "Capital Freight, Inc."],
    ["Summit Industries", "Summit Dental Group"],
    ["Texas Motors", "Texas Roofing LLC"],
    ["Whitcomb Plumbing LLC", "Whitcomb Bakery"],
    ["Whitcomb Technologies LLC", "Whitcomb Plumbing LLC"],
    ["City of Marlowe", "Marlowe Bakery"],
    ["Denby ISD", "Tarrington Independent School District"],
    ["", "Esq."],
  ])("%s and %s", (a, b) => {
    // A weak hit fails as much as a strong one, as the matcher has to return undefined. The limit
    // on kin in `findNamesakes`, which drops low scores when more than eight people share them,
    // plays no part here.
    expect(find(a, b)).toBeUndefined();
    // Nothing is expected of the keys for these pairs. They may well share one: that only makes a
    // name a candidate, and the matcher still turns it down.
    expect(find(b, a)).toBeUndefined();
  });
});

// Picked pairs can't show how a change of the rules for first names acts on all the others, so
// this compares many common ones with each other under a single surname. Whoever adds a nickname
// or loosens a spelling rule sees here which people it throws together.
test("of one family, only those are taken for each other whose first names mean one person", () => {
  // These are 95 first names, which make 95 × 94 / 2 = 4,465 pairs. Among them are some that
  // differ by little, such as Donald and Ronald, Joan and John, Mary and Maria, or Carol and
  // Carolyn.
  const given =
    "James John Robert Michael William David Richard Joseph Thomas Charles Christopher Daniel Matthew Anthony Mark " +
    "Donald Steven Paul Andrew Joshua Kenneth Kevin Brian George Edward Ronald Timothy Jason Jeffrey Ryan Jacob Gary " +
    "Mary Patricia Jennifer Linda Elizabeth Barbara Susan Jessica Sarah Karen Nancy Lisa Betty Margaret Sandra Ashley " +
    "Kimberly Emily Donna Michelle Carol Amanda Melissa Deborah Stephanie Rebecca Laura Sharon Cynthia Kathleen Amy " +
    "Angela Shirley Anna Ruth Brenda Pamela Nicole Katherine Samantha Christine Emma Debra Rachel Carolyn Janet Maria " +
    "Heather Diane Julie Joyce Victoria Kelly Christina Joan Evelyn Lauren Judith Olivia Frances Martha Cheryl Megan";
  // Everybody gets the same surname, so that only the first name can keep two of them apart.
  const names = given.split(" ").map((first) => `${first} Hartwig`);
  // Taking only the names after the current one gives each pair once and never compares a name
  // with itself. The earlier name is the one asked for, so this test looks in one direction only.
  const pairs = names.flatMap((a, place) => names.slice(place + 1).flatMap((b) => (find(a, b) ? [`${a}, ${b}`] : [])));
  // The surname is cut from both halves, so "Elizabeth Hartwig, Betty Hartwig" reads "Elizabeth,
  // Betty". The pairs come in the order of the list above, and the comparison heeds it: moving a
  // name there can change this result without any change in the matcher. Listing the pairs instead
  // of counting them lets a failure name whoever is wrongly taken for another.
  expect(pairs.map((pair) => pair.replaceAll(" Hartwig", ""))).toEqual([
    "Elizabeth, Betty",
    "Deborah, Debra",
    "Christine, Christina",
  ]);
});

// Names are filed under the keys of their day, and a check looks them up under today's. If the
// keys changed while `KEYS_VERSION` stayed, `findUnfiled` would take the old rows for current, and
// people filed under them could be missed.
test("whoever changes the keys of names raises their version, so that everybody is filed anew", () => {
  // The four samples cover a person with an initial and a degree, a single word, a Chinese name
  // and a company. The degree and the "Inc." are gone from the keys that begin with "=", which
  // hold the name as it is compared.
  const keys = ["Gerald T. Adams, M.D.", "Hoffmann", "Wang Xiaoming", "Harlow Freight Lines, Inc."].map(keysOfName);
  // The version and the keys stand in one snapshot so that a change of the keys shows up right
  // beside the number to be raised. Accepting the new keys alone would turn the test green and
  // leave the stored rows as they were. With a version of 7, `findUnfiled` would ask for the
  // versions up to 6 and so find everybody filed until then. The order of the keys counts here as
  // well, since they are joined into one string.
  expect([KEYS_VERSION, keys.map((each) => each.join(" "))]).toMatchInlineSnapshot(`
    [
      6,
      [
        "=gerald t adams :tms :ms :ts :tm +srltmsmt",
        "=hoffmann :fmn :mn :fn :fm ~hoffman +fmn ^ho",
        "=wang xiaoming s:mnk s:nk s:mk s:mn f:nk f:k f:n ~wang +fnksmnk ^wa #wang #wx",
        "=harlow freight lines :rlf :lf :rf :rl f:rt f:t f:r f:rkt f:kt f:rk l:ns l:s l:n +rlfrt +rlfrtlns #harlow #hfl #hf #hfli",
      ],
    ]
  `);
});

// Callers rely on both parts of a hit: `findNamesakes` sorts by the score, and `keepFormerNames`
// compares it with the values in `SCORE`.
test("says how somebody was found", () => {
  // Capitals don't count as a difference, so this is still exact.
  expect(find("elena reyes", "Elena Reyes")).toEqual({ score: 1, matchType: "exact" });
  // A full match by another name scores as high as one by the party's own name; only the kind
  // tells them apart.
  expect(find("Elena Vidal", "Elena Reyes", ["Elena Vidal"])).toEqual({ score: 1, matchType: "alias" });
  // No aliases are given here: the trade name is read out of the name itself, from behind "d/b/a",
  // and counts as an alias all the same.
  expect(find("Lamont Bakery", "Hartwell LLC d/b/a Lamont Bakery")).toEqual({ score: 1, matchType: "alias" });
  // Father and son are reported, but never as the same person for certain. The score is left open
  // here, and a missing hit would fail as well, as its kind would be undefined.
  expect(find("John Smith Sr.", "John Smith Jr.")?.matchType).toBe("fuzzy");
});

// Each row gives a text, a name on file and the words of the text that name it, or undefined. A
// word in everyday use doesn't name a company by itself: "harbor" isn't Harbor Supply, nor
// "capital" Capital Couriers. The "it" in "Is it safe to drive" isn't taken for the initials of
// Ingram & Thomas either, although "p&g" does name Procter & Gamble. The titles show the values as
// JSON, so that the empty text of the last row can be seen.
test.each([
  ["What did Ms. Reyes say about the van?", "Elena A. Reyes", "Ms. Reyes"],
  ["reyes accident washington", "Elena A. Reyes", "reyes"],
  ["Is Elena Reyes's company still open", "Elena A. Reyes", "Elena Reyes"],
  ["recalls of walmart trucks in 2024", "Wal-Mart Stores, Inc.", "walmart"],
  ["safety record of harlow freight in Utah", "Harlow Freight Lines, Inc.", "harlow freight"],
  ["Does Tomas Herrera own a house", "HERRERA, Tomás", "Tomas Herrera"],
  ["long arm statute in Texas", "Sarah Long", undefined],
  ["the safe harbor rule", "Harbor Supply, Inc.", undefined],
  ["capital gains tax on a house", "Capital Couriers, Inc.", undefined],
  ["statute of limitations for assault", "The Estate of Robert Smith", undefined],
  ["side effects of p&g diapers", "Procter & Gamble", "p&g"],
  ["robbery at a 7-eleven in Ogden", "Seven Eleven", "7-eleven"],
  ["Is it safe to drive", "Ingram & Thomas", undefined],
  ["HARTWELL'S flour", "Hartwell Bakery", "HARTWELL"],
  ["hartwells flour", "Hartwell Bakery", "hartwells"],
  ["limits of life insurance policies", "Guardian Life Insurance Company", undefined],
  ["permits of a bakery", "Hartwell Bakery", undefined],
  ["who owns The Bakery", "The Bakery, LLC", "Bakery"],
  ["", "Elena Reyes", undefined],
])("in %j, %s is named by %j", (text, name, found) => {
  // Here the text comes first and the name on file second. The words have to come back as they
  // were typed, with their capitals and the title: "Ms. Reyes", not "Reyes". A possessive ending
  // is left off, so "HARTWELL'S" gives "HARTWELL", but "hartwells" without an apostrophe stays
  // whole.
  expect(createNameFinder(text)({ name })).toBe(found);
});
