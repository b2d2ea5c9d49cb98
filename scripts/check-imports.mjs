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

/** The rooms of the window: each stands on the kit, the platform, and the areas it names; no two need each other. */
/** @type {Record<string, string[]>} */
const ROOMS = {
  editor: [],
  people: [],
  viewer: ["editor"],
  files: ["viewer", "people"],
  chat: ["viewer", "files"],
  voice: ["chat", "intake"],
  knowledge: ["viewer", "people", "chat"],
  firm: ["people", "files", "chat", "viewer"],
  intake: ["people", "files", "firm"],
  clients: ["people", "files", "viewer", "knowledge", "firm", "intake"],
  home: ["chat", "viewer", "files", "people", "editor", "firm", "clients", "intake"],
  settings: ["firm", "voice", "home", "chat"],
  matter: ["voice", "chat", "viewer", "editor", "files", "people", "knowledge", "firm", "home"],
};
const AREAS = Object.keys(ROOMS);
const room = (/** @type {string} */ name) => `renderer/${name}`;
/** @type {Record<string, string[]>} */
const MAY_IMPORT_IN_WINDOW = {
  [room("kit")]: [],
  [room("platform")]: [room("kit")],
  ...Object.fromEntries(
    Object.entries(ROOMS).map(([area, others]) => [room(area), ["kit", "platform", ...others].map(room)]),
  ),
  [room("frame")]: ["kit", "platform", ...AREAS].map(room),
  [room("gallery")]: ["kit", "platform", "frame", ...AREAS].map(room),
};

const files = execFileSync("git", ["ls-files", "-co", "--exclude-standard", "*.ts", "*.tsx"], { encoding: "utf8" })
  .split("\n")
  .filter((file) => file && !/\.(?:test|fixture)\.tsx?$|_generated\//.test(file));

const IMPORT =
  /(?:^|\s)(?:import|export)\s[^"';]*?from\s*["'](\.[^"']+)["']|import\(\s*["'](\.[^"']+)["']\s*\)|import\s+["'](\.[^"']+)["']/g;

/** @type {(file: string, target: string, folder: string, allowed: string[]) => string[]} */
const border = (file, target, folder, allowed) =>
  [folder, ...allowed].some((place) => target === place || target.startsWith(`${place}/`))
    ? []
    : [`${file} imports ${target}: ${folder}/ may import only ${allowed.join(", ") || "itself"}`];

const refused = files.flatMap((file) => {
  const [folder = "", inner] = file.split("/", 2);
  const allowed = MAY_IMPORT[folder];
  if (!allowed) return [];
  const inWindow = MAY_IMPORT_IN_WINDOW[`${folder}/${inner}`];
  return [...readFileSync(file, "utf8").matchAll(IMPORT)].flatMap((match) => {
    const target = normalize(join(dirname(file), match[1] ?? match[2] ?? match[3] ?? ""));
    if (inWindow && target.startsWith("renderer/")) return border(file, target, `${folder}/${inner}`, inWindow);
    return border(file, target, folder, allowed);
  });
});

if (refused.length > 0) {
  console.error(refused.join("\n"));
  process.exit(1);
}
