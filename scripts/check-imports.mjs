/** Refuses imports that cross a border between the folders of the house; the types can't see all of them. */
import { execFileSync } from "node:child_process";
import { readFileSync } from "node:fs";
import { dirname, join, normalize } from "node:path";

/** What each folder may import besides itself. Types of `bridge` and `backend/_generated` hold no server code. */
/** @type {Record<string, string[]>} */
const MAY_IMPORT = {
  main: ["shared", "bridge", "backend/_generated"],
  bridge: ["shared"],
  renderer: ["shared", "bridge", "backend/_generated"],
  shared: [],
  backend: ["shared"],
  local: ["main", "bridge", "renderer", "shared", "backend", "scripts", "package.json"],
};

const files = execFileSync("git", ["ls-files", "-co", "--exclude-standard", "*.ts", "*.tsx"], { encoding: "utf8" })
  .split("\n")
  .filter((file) => file && !/\.test\.tsx?$|_generated\//.test(file));

const IMPORT =
  /(?:^|\s)(?:import|export)\s[^"';]*?from\s*["'](\.[^"']+)["']|import\(\s*["'](\.[^"']+)["']\s*\)|import\s+["'](\.[^"']+)["']/g;

const refused = files.flatMap((file) => {
  const folder = file.split("/", 1)[0] ?? "";
  const allowed = MAY_IMPORT[folder];
  if (!allowed) return [];
  return [...readFileSync(file, "utf8").matchAll(IMPORT)].flatMap((match) => {
    const target = normalize(join(dirname(file), match[1] ?? match[2] ?? match[3] ?? ""));
    const fits = [folder, ...allowed].some((place) => target === place || target.startsWith(`${place}/`));
    return fits ? [] : [`${file} imports ${target}: ${folder}/ may import only ${allowed.join(", ") || "itself"}`];
  });
});

if (refused.length > 0) {
  console.error(refused.join("\n"));
  process.exit(1);
}
