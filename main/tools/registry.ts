/** The tools of one session: each is there only when the host hands in what it needs. */
import type { ReportCaught } from "../../shared/reports";
import { ToolRegistry } from "../agent/tool-registry";
import { type CitationToolDeps, createVerifyCitationsTool } from "../legal/citations/verify-tool";
import { type CourtFormatDeps, createCourtFormatTool } from "../legal/court/tool";
import type { OpinionDeps, ResearchDeps } from "../legal/research/deps";
import { createFindCaseTool } from "../legal/research/find-case";
import { createLegalResearchTool } from "../legal/research/legal-research";
import { createReadFederalRegisterTool } from "../legal/research/read-federal-register";
import { createReadOpinionTool } from "../legal/research/read-opinion";
import { createReadWebPageTool, type WebPageDeps } from "../legal/research/read-web-page";
import {
  createLookupStatuteTool,
  createSearchStatutesTool,
  createStatuteCoverageTool,
  type StatuteDeps,
} from "../legal/research/statute-tools";
import { createWebSearchTool } from "../legal/research/web-search";
import type { Hydrate, HydrateText } from "../workspace/safe-paths";
import type { RunInSandbox } from "./jail/types";
import { createListFilesTool } from "./list-files";
import { createReadFileTool } from "./read-file";
import { bundledRgPath } from "./ripgrep";
import { createRunTool } from "./run";
import { createSearchTool } from "./search";
import { createWriteFileTool } from "./write-file";

export type MatterToolDeps = {
  hydrate?: Hydrate;
  hydrateText?: HydrateText;
  rgPath?: string;
  /** Runs programs in the jail; the plain one when absent. */
  run?: RunInSandbox;
  research?: ResearchDeps;
  readOpinion?: OpinionDeps;
  webLookup?: Pick<ResearchDeps, "search"> & Partial<Pick<WebPageDeps, "fetchPage">>;
  /** Reads what nobody vouches for, apart from the conversation. */
  quarantine?: Pick<WebPageDeps, "scan">;
  citations?: CitationToolDeps;
  statutes?: StatuteDeps;
  /** Of a matter: a filing has a court only there. */
  courtFormat?: CourtFormatDeps;
  reportCaught: ReportCaught;
};

/** The order in which the tools are registered is the order in which the model is offered them. */
export function buildMatterToolRegistry(deps: MatterToolDeps): ToolRegistry {
  const registry = new ToolRegistry();
  registry.register(createReadFileTool(deps));
  registry.register(createWriteFileTool(deps));
  registry.register(createListFilesTool());
  registry.register(createSearchTool({ ...deps, rgPath: deps.rgPath ?? bundledRgPath() }));
  registry.register(createRunTool(deps.run));
  registerResearch(registry, deps);
  return registry;
}

function registerResearch(registry: ToolRegistry, deps: MatterToolDeps): void {
  const { research, readOpinion, webLookup, quarantine, citations, statutes, courtFormat } = deps;
  if (research) {
    registry.register(createLegalResearchTool(research));
    registry.register(createReadFederalRegisterTool(research));
    if (readOpinion) registry.register(createReadOpinionTool(readOpinion));
    const { resolveCaseByName } = research;
    if (resolveCaseByName) registry.register(createFindCaseTool({ resolveCaseByName }));
  }
  if (webLookup) {
    registry.register(createWebSearchTool(webLookup));
    const { fetchPage } = webLookup;
    if (fetchPage && quarantine) registry.register(createReadWebPageTool({ fetchPage, scan: quarantine.scan }));
  }
  if (citations) registry.register(createVerifyCitationsTool(citations));
  if (statutes) {
    registry.register(createLookupStatuteTool(statutes));
    registry.register(createSearchStatutesTool(statutes));
    registry.register(createStatuteCoverageTool(statutes));
  }
  if (courtFormat) registry.register(createCourtFormatTool(courtFormat));
}
