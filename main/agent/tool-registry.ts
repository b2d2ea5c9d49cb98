import type { ModelTool } from "./model";
import type { Tool } from "./tool";

/** The tools of one session by name, in the order they were registered. */
export class ToolRegistry {
  readonly #tools = new Map<string, Tool>();

  register(tool: Tool): void {
    if (this.#tools.has(tool.name)) throw new Error(`Tool already registered: ${tool.name}`);
    this.#tools.set(tool.name, tool);
  }

  get(name: string): Tool | undefined {
    return this.#tools.get(name);
  }

  has(name: string): boolean {
    return this.#tools.has(name);
  }

  list(): string[] {
    return [...this.#tools.keys()];
  }

  listTools(): Tool[] {
    return [...this.#tools.values()];
  }

  getSchemas(): Record<string, Record<string, unknown>> {
    return Object.fromEntries(this.listTools().map((tool) => [tool.name, tool.getJsonSchema()]));
  }

  /** One line for the system prompt per tool that describes itself; the rest of its text goes with its definition. */
  getPrompts(): string {
    return this.listTools()
      .map((tool) => ({ tool, prompt: tool.getPrompt() }))
      .filter(({ prompt }) => prompt !== "")
      .map(({ tool, prompt }) => `- **${tool.displayName()}** (${tool.name}): ${firstSentence(prompt)}`)
      .join("\n");
  }

  get size(): number {
    return this.#tools.size;
  }

  /** To wrap a tool, unregister it and register the wrapper under the same name. */
  unregister(name: string): boolean {
    return this.#tools.delete(name);
  }
}

export function buildAiToolDefs(tools: Iterable<Tool>): ModelTool[] {
  return Array.from(tools, (tool) => ({
    name: tool.name,
    description: toolDescription(tool),
    inputSchema: tool.getJsonSchema(),
  }));
}

const firstSentence = (text: string) => /^.*?[.:](?=\s|$)/s.exec(text)?.[0].replace(/:$/, ".") ?? text;

export function toolDescription(tool: Tool): string {
  return tool.getPrompt() || tool.displayName();
}
