import type { ReportCaught } from "../../../shared/reports";
import { ToolRegistry } from "../../agent/tool-registry";
import type { Hydrate } from "../../workspace/safe-paths";
import { createReadDocumentTool } from "../documents/read-document";
import { runInSandbox } from "../jail/run";
import type { RunInSandbox } from "../jail/types";
import { createListFilesTool } from "../list-files";
import { createReadFileTool } from "../read-file";
import { bundledRgPath } from "../ripgrep";
import { createSearchTool } from "../search";

/** What somebody may use who reads what nobody vouches for: nothing that changes or sends anything. */
export function buildQuarantinedReaderRegistry({
  run = runInSandbox,
  hydrate,
  rgPath = bundledRgPath(),
  reportCaught,
}: {
  run?: RunInSandbox;
  hydrate?: Hydrate;
  rgPath?: string;
  reportCaught: ReportCaught;
}): ToolRegistry {
  const registry = new ToolRegistry();
  registry.register(createReadFileTool({ hydrate, reportCaught }));
  registry.register(createReadDocumentTool({ run, hydrate }));
  registry.register(createListFilesTool({ reportCaught }));
  registry.register(createSearchTool({ rgPath, reportCaught }));
  return registry;
}
