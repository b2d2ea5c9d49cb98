/** How the assistant is to read what comes from outside. */
import { INGEST_FLAG } from "../../../shared/chats/draft-phrases";
import { describeUntrustedFence, FENCE_MARKER_NEUTRALIZED } from "../../agent/fence";
import type { ToolRegistry } from "../../agent/tool-registry";
import { fillText } from "./fill-text";
import UNTRUSTED_CONTENT from "./untrusted-content.txt?raw";

export function untrustedContentSection(registry: ToolRegistry): string {
  // The flag on the tool decides, not a list kept here: a new tool that returns outside text is
  // named in the section once it sets untrustedOutput.
  const fenced = registry.listTools().filter((tool) => tool.untrustedOutput);
  // The two registry checks are booleans, so the template can mention those tools only where they
  // exist.
  return fillText(UNTRUSTED_CONTENT, {
    toolNames: fenced.map((tool) => tool.name).join(", "),
    fence: describeUntrustedFence(),
    useSkill: registry.has("useSkill"),
    corpusScan: registry.has("corpusScan"),
    INGEST_FLAG,
    FENCE_MARKER_NEUTRALIZED,
  });
}
