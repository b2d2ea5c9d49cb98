/**
 * Which tools the separate reader of documents from outside has: it reads, lists and searches, and can change or
 * send nothing.
 */
import type { ReportCaught } from "../../../shared/reports";
import { ToolRegistry } from "../../agent/tool-registry";
import type { Hydrate, HydrateText } from "../../workspace/fetch-when-absent";
import type { MatterTexts } from "../../workspace/mirror/missing-texts";
import { createReadDocumentTool } from "../documents/read-document";
import { runInSandbox } from "../jail/run";
import type { RunInSandbox } from "../jail/types";
import { createListFilesTool } from "../list-files";
import { createReadFileTool } from "../read-file";
import { bundledRgPath } from "../ripgrep";
import { createSearchTool } from "../search-files";

/** What somebody may use who reads what nobody vouches for: nothing that changes or sends anything. */
export function buildQuarantinedReaderRegistry({
  run = runInSandbox,
  rgPath = bundledRgPath(),
  reportCaught,
  ...matter
}: {
  run?: RunInSandbox;
  hydrate?: Hydrate;
  hydrateText?: HydrateText;
  texts?: MatterTexts;
  rgPath?: string;
  reportCaught: ReportCaught;
}): ToolRegistry {
  const registry = new ToolRegistry();
  registry.register(createReadFileTool({ ...matter, reportCaught }));
  registry.register(createReadDocumentTool({ ...matter, run }));
  registry.register(createListFilesTool({ ...matter, reportCaught }));
  registry.register(createSearchTool({ ...matter, rgPath, reportCaught }));
  return registry;
}
