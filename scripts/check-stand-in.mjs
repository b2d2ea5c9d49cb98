/** Compiles the desktop process against the stand-in shell, so that a member it lacks is a type error. */
import { spawnSync } from "node:child_process";
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";

const folder = "out/check";
mkdirSync(folder, { recursive: true });
// Electron's own declaration of the module would win over `paths`; its types are still needed.
const declarations = readFileSync("node_modules/electron/electron.d.ts", "utf8");
writeFileSync(
  `${folder}/electron.d.ts`,
  declarations.replace("declare module 'electron' {", "declare module 'electron-absent' {"),
);
/** @type {{ compilerOptions: { paths: Record<string, string[]> } }} */
const base = JSON.parse(readFileSync("tsconfig.base.json", "utf8"));
const paths = Object.fromEntries(
  Object.entries({ ...base.compilerOptions.paths, electron: ["local/shell/index.ts"] }).map(([name, places]) => [
    name,
    places.map((place) => `../../${place}`),
  ]),
);
writeFileSync(
  `${folder}/tsconfig.json`,
  JSON.stringify({
    extends: "../../tsconfig.base.json",
    compilerOptions: { types: ["node"], paths },
    files: ["./electron.d.ts"],
    include: ["../../main/**/*.ts"],
    exclude: ["../../**/*.test.ts"],
  }),
);
const tsc = spawnSync(
  "node_modules/.bin/tsc",
  ["-p", folder, "--incremental", "--tsBuildInfoFile", `${folder}/stand-in.tsbuildinfo`],
  {
    encoding: "utf8",
    shell: process.platform === "win32",
  },
);
console.error(tsc.stdout);
process.exit(tsc.status ?? 1);
