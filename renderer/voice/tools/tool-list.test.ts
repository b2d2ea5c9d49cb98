/*
 * Holds the table of tools against the gateway's instructions: the bullet lines that name a tool
 * must show each of its arguments in backticks too.
 */
import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { VOICE_TOOLS } from "./tool-list";

test("the assistant is taught every tool and every argument that it takes", () => {
  const lines = readFileSync("local/services/gateway/voice/instructions.md", "utf8").split("\n");
  const untaught = VOICE_TOOLS.flatMap(({ name, takes }) => {
    const taught = lines.filter((line) => line.startsWith("- `") && line.includes(`\`${name}\``)).join();
    return [name, ...takes].filter((word) => !taught.includes(`\`${word}\``));
  });
  expect(untaught).toEqual([]);
});
