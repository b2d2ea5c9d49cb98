/** Renews `backend/_generated` when modules came or went, and fails then, so that the new state gets committed. */
import { spawnSync } from "node:child_process";
import { readdirSync, readFileSync } from "node:fs";

const modules = readdirSync("backend", { recursive: true, encoding: "utf8" })
  .map((path) => path.replaceAll("\\", "/"))
  // The generator passes over names with a second dot, such as those of tests.
  .filter((path) => /^(?!_generated\/|schema\.ts$)[^.]+\.ts$/.test(path))
  .map((path) => path.slice(0, -".ts".length))
  .sort();
const generated = readFileSync("backend/_generated/api.d.ts", "utf8");
const known = [...generated.matchAll(/^import type \* as \w+ from "\.\.\/(.+)\.js";$/gm)]
  .map(([, path]) => path)
  .sort();

if (modules.join() !== known.join()) {
  const args = ["node_modules/convex/bin/main.js", "codegen", "--system-udfs", "--typecheck", "disable"];
  const { status, stderr } = spawnSync(process.execPath, args, { encoding: "utf8" });
  console.error(status === 0 ? "backend/_generated was out of date and has been renewed: commit it." : stderr);
  process.exit(1);
}
