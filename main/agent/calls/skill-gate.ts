/** While a skill is active, only its own tools run, besides those that read or talk to the user. */
import type { Tool } from "../tool";

const NEVER_GATED = new Set(["useSkill", "askUser", "materializeDocuments"]);

/** The refusal, or nothing when the tool may run. */
export function checkSkillToolGate(
  allowed: ReadonlySet<string> | undefined,
  toolName: string,
  tool: Tool,
): string | undefined {
  if (!allowed || allowed.has(toolName)) return undefined;
  if (NEVER_GATED.has(toolName) || tool.isReadOnly || tool.neverSkillGated) return undefined;
  return `Tool '${toolName}' is not in the active skill's allowed-tools. Allowed right now: ${[...allowed].join(", ")}. Finish the skill with its declared tools, or tell the user what you need.`;
}

/** A second skill widens what the first one allowed. */
export function absorbSkillAllowedTools(
  current: ReadonlySet<string> | undefined,
  result: unknown,
): ReadonlySet<string> | undefined {
  const declared = typeof result === "object" && result !== null && "allowedTools" in result && result.allowedTools;
  if (!Array.isArray(declared) || declared.length === 0) return current;
  return new Set([...(current ?? []), ...declared.filter((name) => typeof name === "string" && name !== "")]);
}
