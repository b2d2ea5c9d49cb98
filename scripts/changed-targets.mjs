/** Tells which build targets are older than their sources, so that an unchanged start builds nothing. */
import { createHash } from "node:crypto";
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { fileURLToPath } from "node:url";

const root = fileURLToPath(new URL("..", import.meta.url));
const STAMPS = `${root}out/built.json`;

/** Every target also depends on the build script and the packages. */
const COMMON = ["scripts/build.mjs", "package-lock.json"];
/** @type {Record<string, string[]>} */
const SOURCES = {
  renderer: ["renderer", "bridge", "shared", "backend/_generated"],
  main: ["main", "bridge", "shared", "backend/_generated"],
  preload: ["bridge", "shared"],
  local: ["local", "main", "bridge", "shared", "backend"],
  shell: ["local/shell", "package.json"],
  "shell-page": ["local/shell"],
};

/** @returns {Promise<string[]>} the names of the targets that were built */
export async function buildChanged() {
  const before = existsSync(STAMPS) ? JSON.parse(readFileSync(STAMPS, "utf8")) : {};
  const now = Object.fromEntries(Object.keys(SOURCES).map((name) => [name, fingerprint(name)]));
  const changed = Object.keys(now).filter((name) => before[name] !== now[name]);
  if (changed.length === 0) return [];
  const { buildTargets } = await import("./build.mjs");
  await buildTargets(changed);
  mkdirSync(`${root}out`, { recursive: true });
  writeFileSync(STAMPS, JSON.stringify(now));
  return changed;
}

/** @param {string} name */
function fingerprint(name) {
  const hash = createHash("sha256");
  for (const path of [...COMMON, ...(SOURCES[name] ?? [])]) addTo(hash, path);
  return hash.digest("hex");
}

/** @param {import("node:crypto").Hash} hash @param {string} path */
function addTo(hash, path) {
  const entry = statSync(root + path, { throwIfNoEntry: false });
  if (!entry || /\.test\.tsx?$/.test(path)) return;
  if (entry.isDirectory()) for (const name of readdirSync(root + path).sort()) addTo(hash, `${path}/${name}`);
  else hash.update(`${path} ${entry.size} ${entry.mtimeMs}\n`);
}
