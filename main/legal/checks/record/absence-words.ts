/** The words by which a sentence names a record, and those that only look like a name. */

/** Kinds of record that tell one from another. */
export const DISTINCTIVE = [
  ...["cat scan", "x-ray", "xray", "radiology", "radiograph", "imaging", "ultrasound", "toxicology", "tox screen"],
  ...["blood alcohol", "autopsy", "pathology", "biopsy", "lab", "labs", "laboratory", "deposition", "transcript"],
  ...["affidavit", "declaration", "interrogatories", "subpoena", "warrant", "citation", "indictment"],
  ...["curriculum vitae", "resume", "résumé", "lease", "deed", "mortgage", "invoice", "receipt", "payroll", "ledger"],
  ...["estimate", "appraisal", "policy", "video", "recording", "photograph", "photographs", "photo", "photos"],
  ...["body cam", "bodycam", "dash cam", "dashcam", "911", "crash report", "police report", "incident report"],
  ...["arrest report", "offense report", "probable cause", "discharge summary", "operative report", "progress note"],
  ...["prescription", "pharmacy"],
];

/**
 * Kinds of record too common to tell one from another, unlike those in DISTINCTIVE. The spreads
 * merely lay the words out in rows; the value is one flat array of lower-case strings. Singular
 * and plural are separate entries, and not each word has both: "report" and "reports" are here,
 * but "letter" stands without "letters". Some entries are also part of a longer name in
 * DISTINCTIVE, as "report" is of "police report" and "scan" of "cat scan", so a word added here
 * can overlap with a phrase there.
 */
export const GENERIC = [
  ...["report", "reports", "record", "records", "test", "tests", "testing", "result", "results", "list", "notes"],
  ...["note", "letter", "statement", "chart", "study", "exam", "examination", "evaluation", "scan", "images", "films"],
  ...["agreement", "contract", "certificate", "license", "registration", "log", "email", "emails", "message"],
  ...["messages", "bill", "bills"],
];

/** Words of capitals that are no record's acronym. */
export const ACRONYM_STOP = new Set("USA LLC INC PA PLLC ESQ AM PM ID OK NO TBD AKA DBA II III IV".split(" "));

/** Capitalized words that name nobody. */
export const PROPER_STOP = new Set(
  [
    "The This That These Those There Their They Then When Where Which While With Without What Whether Who Whose",
    "January February March April May June July August September October November December",
    "Monday Tuesday Wednesday Thursday Friday Saturday Sunday",
    "State Court County City Defendant Plaintiff Petitioner Respondent Counsel Exhibit Section Paragraph Page File",
    "Record Matter Production Discovery Documents Materials Report Reports Records Motion Order Notice However",
    "Because Although Since After Before During Neither Either Both None Each Every Also Still True False Note Notes",
    "Counting Mister Doctor",
  ].flatMap((line) => line.split(" ")),
);

/** Records that are testimony themselves. */
export const ABOUT_TESTIMONY = new Set([
  ...["deposition", "transcript", "recording", "video", "interrogatories", "911"],
  ...["body cam", "bodycam", "dash cam", "dashcam"],
]);
