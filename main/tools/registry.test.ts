import { expect, test } from "vitest";
import { LAW_TOOLS } from "./law-tools";
import { buildMatterToolRegistry } from "./registry";

test("every registered tool stands in the list of known tools with the same right to change things", () => {
  const known = new Map<string, boolean>(LAW_TOOLS.map(({ name, readOnly }) => [name, readOnly]));
  for (const tool of buildMatterToolRegistry({ reportCaught: () => undefined }).listTools()) {
    expect([tool.name, known.get(tool.name)]).toEqual([tool.name, tool.isReadOnly]);
  }
});
