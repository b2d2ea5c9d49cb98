/** `npm run try:agent -- "question" --folder DIR`: one conversation with the assistant in the terminal. */
import { fileURLToPath } from "node:url";
import { runnerImport } from "vite";

const program = fileURLToPath(new URL("../local/try-agent.ts", import.meta.url));
const { module } = await runnerImport(program, { configFile: false, logLevel: "warn" });
const { tryAgent } = /** @type {typeof import("../local/try-agent")} */ (module);
await tryAgent(process.argv.slice(2)).catch((error) => {
  console.error(error.message);
  process.exitCode = 1;
});
