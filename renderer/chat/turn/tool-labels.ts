/** One line for each step of the assistant, in words that somebody who never saw a tool understands. */
import { capitalized } from "../../../shared/text/capitalized";
import { cutText } from "../../../shared/text/cut-text";
import { sourceName } from "../reply/citations";

/**
 * A label is made from two accessors and not from the raw input, so a labeller needs no checks of
 * its own: a missing or non-text field reaches it as an empty string.
 */
type Labeller = (input: Fields) => string;
/** An input field when it is a text with something in it. */
type Fields = { text: (name: string) => string; raw: (name: string) => unknown };

/**
 * Keyed by skill name. A skill that is missing here still gets a line, built from its name by
 * skillLabel.
 */
const SKILL_LABELS: Record<string, string> = {
  docx: "Preparing the Word document",
  "legal-memo": "Setting up the memo format",
  "compare-documents": "Setting up the document comparison",
  "contract-review": "Setting up the contract review",
  "evidence-packet": "Assembling the evidence packet",
  "demand-letter": "Setting up the demand letter",
  chronology: "Building the chronology",
  "reference-table": "Setting up the reference table",
  "xlsx-to-table": "Reading the spreadsheet",
  "visual-exhibit": "Preparing the visual exhibit",
  "fl-motion": "Setting up the motion format",
  "court-notice": "Setting up the notice format",
  "court-filing": "Setting up the filing format",
  "risk-assessment": "Setting up the risk assessment",
  "key-facts": "Gathering the key facts",
  "doc-summary": "Summarizing the document",
  "depo-extract": "Working through the deposition",
  "discovery-gap-analysis": "Checking discovery for gaps",
  "financial-extract": "Extracting the financials",
  "nda-triage": "Reviewing the NDA",
  "exhibit-production": "Preparing the exhibits",
  "corpus-index": "Indexing the matter documents",
  "personal-interview": "Starting your setup interview",
  "firm-interview": "Starting the firm interview",
  "employment-matter": "Working the personnel matter",
  "corporate-action": "Reading the governing documents",
  "compliance-review": "Setting up the compliance review",
};

/** From these files papers are built, or they tell how: nobody but the assistant sees them. */
const WORKING_FILE = /^(?:\.\/)?\.tolvo\//;
/** Reading those is no reading of documents. */
export const OWN_NOTES = "Going over its notes";

/**
 * The folder is tested first, with or without a leading "./", so the path of a working file never
 * shows. An empty path does not match and ends at the general wording.
 */
function writingLabel(path: string): string {
  if (WORKING_FILE.test(path)) return "Preparing the draft";
  return path ? `Writing ${path}` : "Writing a file";
}

/**
 * A corpus that is not listed here, or none at all, is called "statutes" by searchStatutes.
 */
const STATUTE_CORPORA: Record<string, string> = {
  regulations: "regulations",
  rules: "court rules",
  jury_instructions: "jury instructions",
};

/**
 * Keyed by the exact tool name. Labellers that name a path, query or citation also have a wording
 * without it, because the field may be missing from the input.
 */
const LABELS: Record<string, Labeller> = {
  readFile: ({ text }) => readingLabel(text("path")),
  readDocument: ({ text }) => (text("path") ? `Reading ${sourceName(text("path"))}` : "Reading a document"),
  viewDocument: ({ text }) =>
    text("path") ? `Viewing ${sourceName(text("path"))} page by page` : "Viewing a document",
  viewVideo: ({ text }) => (text("path") ? `Watching ${sourceName(text("path"))}` : "Watching a video"),
  writeFile: ({ text }) => writingLabel(text("path")),
  listFiles: () => "Listing files",
  search: ({ text }) => (text("query") ? `Searching “${text("query")}”` : "Searching the matter"),
  run: () => "Running analysis",
  useSkill: ({ text }) => skillLabel(text("name")),
  askUser: () => "Asking you a question",
  // A missing count turns into NaN here, which importLabel takes for an unknown number.
  waitForImports: ({ raw }) => importLabel(Number(raw("count"))),
  legalResearch: ({ text }) => quoted("Searching case law", text("query")),
  findCase: ({ text }) => quoted("Finding the case", text("name")),
  // "all" is no place name, so it is dropped in any casing. With jurisdiction "fl", corpus "rules"
  // and query "service" the line reads: Searching FL court rules — “service”.
  searchStatutes: ({ text }) => {
    const jurisdiction = text("jurisdiction").toLowerCase() === "all" ? "" : text("jurisdiction");
    const what = STATUTE_CORPORA[text("corpus")] ?? "statutes";
    return quoted(`Searching ${capitals(jurisdiction)}${what}`, text("query"));
  },
  lookupStatute: ({ text }) =>
    text("citation") ? `Reading ${capitals(text("jurisdiction"))}§ ${text("citation")}` : "Reading a statute",
  statuteCoverage: () => "Checking which jurisdictions are covered",
  verifyCitations: () => "Verifying citations against their sources",
  readOpinion: ({ text }) =>
    text("citation") ? `Reading the opinion in ${text("citation")}` : "Reading a court opinion",
  readFederalRegister: ({ text }) =>
    text("documentNumber")
      ? `Reading Federal Register document ${text("documentNumber")}`
      : "Reading the Federal Register",
  courtFormat: ({ text }) =>
    text("court") ? `Looking up the filing format for ${text("court")}` : "Looking up the court's filing format",
  businessLookup: ({ text }) => quoted("Looking up a business address", text("query")),
  webSearch: ({ text }) => quoted("Searching the web", text("query")),
  readWebPage: () => "Reading a web page (quarantined)",
  corpusScan: () => "Scanning the matter's documents",
  materializeDocuments: () => "Fetching documents for the work",
  listRelatedMatters: () => "Listing related matters",
  listRelatedDocuments: () => "Listing a related matter's documents",
  readRelatedDocument: () => "Reading a related matter's document",
  remember: ({ text }) =>
    text("tier") === "firm" ? "Proposing a firm-wide note (an owner or admin accepts it)" : "Saving a note to memory",
  // Without a note to remove, the call is described as a look through the notes, so the line does
  // not claim a removal.
  forget: ({ text }) => (text("note") ? "Removing one of your notes" : "Looking through your notes"),
  savePlaybook: () => "Saving a playbook",
  updateContactCard: () => "Updating your contact card",
  logDeviation: () => "Logging a deviation",
  proposeCalendarEvents: () => "Proposing calendar deadlines",
  proposeSignerDetails: () => "Noting the signature block",
};

/**
 * Accepts whatever the model sent: an input that is null or no object counts as one without
 * fields. Tool and field names are looked up as own properties only; otherwise a name like
 * "constructor" would find what each object inherits and take that for a labeller or a value.
 */
export function labelForTool(toolName: string, input: unknown): string {
  const values = typeof input === "object" && input !== null ? (input as Record<string, unknown>) : {};
  const raw = (name: string) => (Object.hasOwn(values, name) ? values[name] : undefined);
  const text = (name: string) => {
    const value = raw(name);
    return typeof value === "string" ? value : "";
  };
  const label = Object.hasOwn(LABELS, toolName) ? LABELS[toolName] : undefined;
  return label ? label({ text, raw }) : humanizeToolName(toolName);
}

/** A readable name for a tool without a label of its own: `proposeFilingForm` reads "Propose filing form". */
export function humanizeToolName(toolName: string): string {
  // The order matters: the split between a small and a capital letter has to come before
  // lowercasing, which erases that border. "save_newNote" becomes "save newNote", "save new Note",
  // then "save new note". Capitals in a row are not split from each other.
  const words = toolName
    .replace(/[_-]+/g, " ")
    .replace(/([a-z0-9])([A-Z])/g, "$1 $2")
    .toLowerCase()
    .trim();
  // A name made of separators alone leaves no words; then the raw name is shown, so that the step
  // never has an empty line.
  return capitalized(words) || toolName;
}

/**
 * Line breaks and runs of spaces become single spaces, which keeps the label on one line. A query
 * of 60 characters is shown whole; one of 61 is cut at 57 and gets an ellipsis. A blank query
 * leaves the verb alone.
 */
export function quoted(verb: string, query: string): string {
  const words = query.replace(/\s+/g, " ").trim();
  if (!words) return verb;
  return `${verb} — “${words.length > 60 ? `${cutText(words, 57)}…` : words}”`;
}

/**
 * The extracted text of a document lies inside the working folder, so it has to be recognized
 * before the general test, or reading a document would show as going over notes.
 * ".tolvo/text/lease.pdf.txt" gives "lease.pdf", which sourceName then turns into the name shown.
 */
function readingLabel(path: string): string {
  const extracted = /^\.tolvo\/text\/(.+)\.txt$/.exec(path)?.[1];
  if (extracted) return `Reading ${sourceName(extracted)} (extracted text)`;
  if (WORKING_FILE.test(path)) return OWN_NOTES;
  return path ? `Reading ${path}` : "Reading a file";
}

/**
 * For a skill without its own wording the hyphens become spaces: "lease-abstract" reads "Preparing
 * the lease abstract format".
 */
function skillLabel(name: string): string {
  if (!name) return "Getting the right format ready";
  return Object.hasOwn(SKILL_LABELS, name)
    ? (SKILL_LABELS[name] ?? "")
    : `Preparing the ${name.replaceAll("-", " ")} format`;
}

/**
 * The condition is negated because NaN fails every comparison: `count <= 0` would let it through
 * and the line would say "Waiting for NaN documents".
 */
function importLabel(count: number): string {
  if (!(count > 0)) return "Waiting for documents to finish importing";
  const documents = count === 1 ? "document" : "documents";
  return `Waiting for ${count} ${documents} to finish importing (text extraction & OCR) — starting as soon as they're ready`;
}

/**
 * The space after the jurisdiction is added here, so callers can put the result directly before
 * the next word and an empty jurisdiction leaves no gap.
 */
const capitals = (jurisdiction: string): string => (jurisdiction ? `${jurisdiction.toUpperCase()} ` : "");
