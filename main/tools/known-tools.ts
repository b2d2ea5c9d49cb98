/** Every tool the assistant can ever have. A tool that is not read-only asks the permission broker at each call. */
export const LAW_TOOLS = [
  { name: "readFile", readOnly: true },
  { name: "readDocument", readOnly: true },
  { name: "viewDocument", readOnly: true },
  { name: "viewVideo", readOnly: true },
  { name: "materializeDocuments", readOnly: false },
  { name: "writeFile", readOnly: false },
  { name: "listFiles", readOnly: true },
  { name: "search", readOnly: true },
  { name: "run", readOnly: false },
  { name: "useSkill", readOnly: false },
  { name: "askUser", readOnly: true },
  { name: "remember", readOnly: false },
  { name: "savePlaybook", readOnly: false },
  { name: "renameChat", readOnly: false },
  { name: "updateContactCard", readOnly: false },
  { name: "logDeviation", readOnly: false },
  { name: "suggestWebSearch", readOnly: false },
  { name: "legalResearch", readOnly: true },
  { name: "readOpinion", readOnly: true },
  { name: "readFederalRegister", readOnly: true },
  { name: "findCase", readOnly: true },
  { name: "businessLookup", readOnly: true },
  { name: "listRelatedMatters", readOnly: true },
  { name: "listRelatedDocuments", readOnly: true },
  { name: "readRelatedDocument", readOnly: true },
  { name: "webSearch", readOnly: true },
  // An address carries data to the site it names, so one that the user did not give is asked about.
  { name: "readWebPage", readOnly: false },
  { name: "verifyCitations", readOnly: true },
  { name: "lookupStatute", readOnly: true },
  { name: "searchStatutes", readOnly: true },
  { name: "statuteCoverage", readOnly: true },
  // Leaves a copy of the court's rules in the workspace for the builders of papers.
  { name: "courtFormat", readOnly: false },
  { name: "corpusScan", readOnly: true },
  { name: "proposeCalendarEvents", readOnly: false },
  { name: "proposeSignerDetails", readOnly: false },
  { name: "proposeFilingForm", readOnly: false },
] as const;

export const LAW_TOOL_NAMES: readonly string[] = LAW_TOOLS.map((tool) => tool.name);
export const KNOWN_TOOLS: ReadonlySet<string> = new Set(LAW_TOOL_NAMES);
