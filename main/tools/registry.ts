/** The tools of one session: each is there only when the host hands in what it needs. */
import type { ReportCaught } from "../../shared/reports";
import type { Tool } from "../agent/tool";
import { ToolRegistry } from "../agent/tool-registry";
import { type CitationToolDeps, createVerifyCitationsTool } from "../legal/citation-check/verify-tool";
import { type CourtFormatDeps, createCourtFormatTool } from "../legal/court/court-format-tool";
import type { HydrateText } from "../workspace/fetch-when-absent";
import type { MatterTexts } from "../workspace/mirror/missing-texts";
import { type AskUserDeps, createAskUserTool } from "./ask-user";
import { createMaterializeDocumentsTool } from "./documents/materialize-documents";
import { createReadDocumentTool, type ReadDocumentDeps } from "./documents/read-document";
import { createViewDocumentTool, type ViewDocumentDeps } from "./documents/view-document";
import { runInSandbox } from "./jail/run";
import { createFindCaseTool } from "./law/find-case";
import { createLegalResearchTool } from "./law/legal-research";
import { createReadFederalRegisterTool } from "./law/read-federal-register";
import { createReadOpinionTool } from "./law/read-opinion";
import type { OpinionDeps, ResearchDeps } from "./law/source-answers";
import {
  createLookupStatuteTool,
  createSearchStatutesTool,
  createStatuteCoverageTool,
  type StatuteDeps,
} from "./law/statute-tools";
import { createListFilesTool } from "./list-files";
import type { PaperRecord } from "./paper-record";
import { createProposeCalendarEventsTool, type ProposeCalendarEvents } from "./proposals/propose-calendar-events";
import { createProposeFilingFormTool, type ProposeFilingForm } from "./proposals/propose-filing-form";
import { createProposeSignerDetailsTool, type ProposeSignerDetails } from "./proposals/propose-signer-details";
import { createReadFileTool } from "./read-file";
import { createCorpusScanTool } from "./reader/corpus-scan";
import type { Scan } from "./reader/quarantined-reader";
import { createBusinessLookupTool } from "./records/business-lookup";
import { type ContactCardDeps, createUpdateContactCardTool } from "./records/contact-card";
import { createForgetTool, type ForgetDeps } from "./records/forget";
import { createLogDeviationTool, type DeviationDeps } from "./records/log-deviation";
import {
  createListRelatedDocumentsTool,
  createListRelatedMattersTool,
  createReadRelatedDocumentTool,
  type RelatedMattersDeps,
} from "./records/related-matters";
import { createRememberTool, type MemoryDeps } from "./records/remember";
import { createRenameChatTool, type RenameChatDeps } from "./records/rename-chat";
import { createSavePlaybookTool, type PlaybookDeps } from "./records/save-playbook";
import { createSuggestWebSearchTool, type WebSearchSuggestionDeps } from "./records/suggest-web-search";
import { bundledRgPath } from "./ripgrep";
import { createRunTool, type OriginalsOf } from "./run-program";
import { createSearchTool } from "./search-files";
import type { SkillApprovalsStore } from "./skills/approvals";
import { isShippedWith, type SkillRecord } from "./skills/load";
import { createUseSkillTool } from "./skills/use-skill";
import { createViewVideoTool } from "./video/view-video";
import { createReadWebPageTool, type WebPageDeps } from "./web/read-web-page";
import { createWebSearchTool, type ScreenWords } from "./web/web-search";
import { createWriteFileTool } from "./write-file";

/**
 * Only `papers` and `reportCaught` are required. `hydrate` and `run`, which the builders below
 * take out, are not declared here: they come in through `ReadDocumentDeps`, made optional. A new
 * optional dependency needs its field here and a condition in one of the generators, or its tool
 * is never offered.
 */
export type MatterToolDeps = Partial<ReadDocumentDeps> &
  Pick<ViewDocumentDeps, "fetchImageRendition"> & {
    hydrateText?: HydrateText;
    texts?: MatterTexts;
    originalsOf?: OriginalsOf;
    rgPath?: string;
    skills?: SkillRecord[];
    skillApprovals?: SkillApprovalsStore;
    askUser?: AskUserDeps["ask"];
    /**
     * One object for two tools, remembering and forgetting, so a host can't offer one without the
     * other.
     */
    memory?: MemoryDeps & ForgetDeps;
    playbook?: PlaybookDeps;
    renameChat?: RenameChatDeps;
    contactCard?: ContactCardDeps;
    webSearchSuggestion?: WebSearchSuggestionDeps;
    deviation?: DeviationDeps;
    research?: ResearchDeps;
    readOpinion?: OpinionDeps;
    relatedMatters?: RelatedMattersDeps;
    /**
     * Has a `search` of its own, so the web can be searched where `research` is not handed in.
     * `fetchPage` may be missing, and then pages can be found but not opened.
     */
    webLookup?: Pick<ResearchDeps, "search"> & { screen: ScreenWords } & Partial<Pick<WebPageDeps, "fetchPage">>;
    /** Reads what nobody vouches for, apart from the conversation. */
    quarantine?: { scan: Scan };
    citations?: CitationToolDeps;
    statutes?: StatuteDeps;
    /** Of a matter: a filing has a court only there. */
    courtFormat?: CourtFormatDeps;
    proposeCalendarEvents?: ProposeCalendarEvents;
    proposeSignerDetails?: ProposeSignerDetails;
    proposeFilingForm?: ProposeFilingForm;
    papers: PaperRecord;
    reportCaught: ReportCaught;
  };

/** The order in which the tools are registered is the order in which the model is offered them. */
export function buildMatterToolRegistry(deps: MatterToolDeps): ToolRegistry {
  const registry = new ToolRegistry();
  // These calls only create the generators; their bodies run in the loop below. The array fixes
  // the order of the groups, and the order of the `yield`s fixes it within each group, so moving
  // either changes what the model is offered first.
  const groups = [workspaceTools(deps), recordTools(deps), researchTools(deps), lawTools(deps), proposalTools(deps)];
  for (const group of groups) for (const tool of group) registry.register(tool);
  return registry;
}

/**
 * `run` and `originalsOf` are taken out of `deps`, so the spreads below don't carry them. The
 * tools that need `run` get it by name, with the default already filled in.
 */
function* workspaceTools({ run = runInSandbox, originalsOf, ...deps }: MatterToolDeps): Generator<Tool> {
  // The default is worked out only when the host gives no path. It may still be `undefined`, when
  // start-up found no ripgrep.
  const { hydrate, rgPath = bundledRgPath(), skills, skillApprovals, texts, papers, reportCaught } = deps;
  // Without skills the key `isShipped` is left out altogether rather than set to `undefined`.
  yield papers.reading(createReadFileTool({ ...deps, ...(skills && { isShipped: isShippedWith(skills) }) }));
  // `hydrate` goes in twice: inside `deps` for the tool itself, and as the second argument for the
  // paper record that wraps it.
  yield papers.reading(createReadDocumentTool({ ...deps, run }), hydrate);
  yield papers.reading(createViewDocumentTool({ ...deps, run }), hydrate);
  yield createViewVideoTool({ run, reportCaught, ...(hydrate && { hydrate }) });
  // The presence of `hydrate` is the mark of a matter in this group: it adds the tool that fetches
  // documents, and on the next line it sets `isMatter` for writing files.
  if (hydrate) yield createMaterializeDocumentsTool({ hydrate, reportCaught });
  yield papers.writing(createWriteFileTool({ isMatter: hydrate !== undefined, reportCaught }));
  yield createListFilesTool({ texts, reportCaught });
  yield createSearchTool({ rgPath, texts, reportCaught });
  // Only this tool gets the guarded `run`; the readers and the video viewer above get the plain
  // one. `originalsOf` may be `undefined`, and the tool then leaves out its check for changed
  // copies.
  yield createRunTool(papers.guarding(run), originalsOf);
  // An empty list counts as present: `skills: []` still registers the tool, and only a missing
  // list leaves it out.
  if (skills) yield createUseSkillTool(skills, skillApprovals);
}

/**
 * `reportCaught` is split off and put after each spread, so the session's own reporter wins over a
 * key of that name in a dependency. Renaming a chat takes none, since that tool reports nothing
 * itself.
 */
function* recordTools({ reportCaught, ...deps }: MatterToolDeps): Generator<Tool> {
  const { askUser, memory, playbook, renameChat, contactCard, webSearchSuggestion, deviation } = deps;
  if (askUser) yield createAskUserTool({ ask: askUser });
  // Both tools get the whole object, so each also receives the function meant for the other.
  if (memory) {
    yield createRememberTool({ ...memory, reportCaught });
    yield createForgetTool({ ...memory, reportCaught });
  }
  if (playbook) yield createSavePlaybookTool({ ...playbook, reportCaught });
  if (renameChat) yield createRenameChatTool(renameChat);
  if (contactCard) yield createUpdateContactCardTool({ ...contactCard, reportCaught });
  if (webSearchSuggestion) yield createSuggestWebSearchTool({ ...webSearchSuggestion, reportCaught });
  if (deviation) yield createLogDeviationTool({ ...deviation, reportCaught });
}

/**
 * The conditions are nested where one tool leans on another's source, so a dependency handed in
 * may still add nothing.
 */
function* researchTools(deps: MatterToolDeps): Generator<Tool> {
  const { research, readOpinion, relatedMatters, webLookup, quarantine, reportCaught } = deps;
  if (research) {
    yield createLegalResearchTool(research);
    yield createReadFederalRegisterTool(research);
    // Inside the condition on `research`: with `readOpinion` alone the generator never gets here
    // and no tool for opinions is offered.
    if (readOpinion) yield createReadOpinionTool(readOpinion);
    // Taken out one by one because `resolveCaseByName` is optional, and because the two tools
    // below need one function each and not the whole research object.
    const { search, resolveCaseByName } = research;
    if (resolveCaseByName) yield createFindCaseTool({ resolveCaseByName });
    yield createBusinessLookupTool({ search, reportCaught });
  }
  if (relatedMatters) {
    yield createListRelatedMattersTool(relatedMatters);
    yield createListRelatedDocumentsTool(relatedMatters);
    yield createReadRelatedDocumentTool(relatedMatters);
  }
  if (webLookup) {
    yield createWebSearchTool(webLookup);
    const { fetchPage } = webLookup;
    // Fetching alone is not enough: the text of a page goes through the quarantined scan, so
    // without `quarantine` there is no tool to open pages. With `webLookup` and `fetchPage` but no
    // `quarantine`, the model gets "webSearch" only.
    if (fetchPage && quarantine) yield createReadWebPageTool({ fetchPage, scan: quarantine.scan });
  }
}

/**
 * `quarantine` is used in two groups: here it is enough by itself for the corpus scan, while in
 * `researchTools` it is one of two conditions for reading web pages.
 */
function* lawTools({ citations, statutes, courtFormat, quarantine }: MatterToolDeps): Generator<Tool> {
  if (citations) yield createVerifyCitationsTool(citations);
  if (statutes) {
    yield createLookupStatuteTool(statutes);
    yield createSearchStatutesTool(statutes);
    yield createStatuteCoverageTool(statutes);
  }
  if (courtFormat) yield createCourtFormatTool(courtFormat);
  if (quarantine) yield createCorpusScanTool(quarantine);
}

/**
 * Each proposal is a bare function, not an object of dependencies, so it is wrapped as `propose`
 * beside the reporter. The three don't depend on each other.
 */
function* proposalTools({ reportCaught, ...deps }: MatterToolDeps): Generator<Tool> {
  const { proposeCalendarEvents, proposeSignerDetails, proposeFilingForm } = deps;
  if (proposeCalendarEvents) yield createProposeCalendarEventsTool({ propose: proposeCalendarEvents, reportCaught });
  if (proposeSignerDetails) yield createProposeSignerDetailsTool({ propose: proposeSignerDetails, reportCaught });
  if (proposeFilingForm) yield createProposeFilingFormTool({ propose: proposeFilingForm, reportCaught });
}
