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
  bootstrap: ["main/shell/bootstrap", "main/updater", "shared/service-addresses.ts"],
  preload: ["bridge", "shared"],
  local: ["local", "main", "bridge", "shared", "backend"],
  shell: ["local/shell", "package.json"],
  "shell-page": ["local/shell"],
};

/** @param {string[]} names */
export async function buildChanged(names = Object.keys(SOURCES)) {
  const seen = new Map();
  const now = Object.fromEntries(names.map((name) => [name, fingerprint(name, seen)]));
  const before = readStamps();
  const changed = names.filter((name) => before[name] !== now[name]);
  if (changed.length === 0) return;
  const { buildTargets } = await import("./build.mjs");
  await buildTargets(changed);
  mkdirSync(`${root}out`, { recursive: true });
  writeFileSync(STAMPS, JSON.stringify({ ...readStamps(), ...now }));
}

/** @returns {Record<string, string>} */
const readStamps = () => (existsSync(STAMPS) ? JSON.parse(readFileSync(STAMPS, "utf8")) : {});

/** @param {string} name @param {Map<string, string>} seen */
function fingerprint(name, seen) {
  const hash = createHash("sha256");
  for (const path of [...COMMON, ...(SOURCES[name] ?? [])]) hash.update(describe(path, seen));
  return hash.digest("hex");
}

/**
 * Every file below a path with its size and time. Most targets share folders, and each is looked at only once.
 * @param {string} path @param {Map<string, string>} seen @returns {string}
 */
function describe(path, seen) {
  let text = seen.get(path);
  if (text !== undefined) return text;
  text = "";
  const entry = /\.test\.tsx?$/.test(path) ? undefined : statSync(root + path, { throwIfNoEntry: false });
  if (entry?.isDirectory()) {
    for (const name of readdirSync(root + path).sort()) text += describe(`${path}/${name}`, seen);
  } else if (entry) text = `${path} ${entry.size} ${entry.mtimeMs}\n`;
  seen.set(path, text);
  return text;
}
