/** The tools of one session: each is there only when the host hands in what it needs. */
import type { ReportCaught } from "../../shared/reports";
import { ToolRegistry } from "../agent/tool-registry";
import type { Hydrate, HydrateText } from "../workspace/safe-paths";
import { createListFilesTool } from "./list-files";
import { createReadFileTool } from "./read-file";
import { bundledRgPath } from "./ripgrep";
import { createSearchTool } from "./search";
import { createWriteFileTool } from "./write-file";

export type MatterToolDeps = {
  hydrate?: Hydrate;
  hydrateText?: HydrateText;
  rgPath?: string;
  reportCaught: ReportCaught;
};

/** The order in which the tools are registered is the order in which the model is offered them. */
export function buildMatterToolRegistry(deps: MatterToolDeps): ToolRegistry {
  const registry = new ToolRegistry();
  registry.register(createReadFileTool(deps));
  registry.register(createWriteFileTool(deps));
  registry.register(createListFilesTool());
  registry.register(createSearchTool({ ...deps, rgPath: deps.rgPath ?? bundledRgPath() }));
  return registry;
}
