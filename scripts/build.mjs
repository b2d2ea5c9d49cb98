/** Builds the application into `out/`, or only the targets named on the command line. */
import { rm } from "node:fs/promises";
import { fileURLToPath, pathToFileURL } from "node:url";
import tailwind from "@tailwindcss/vite";
import react from "@vitejs/plugin-react";
import { build } from "vite";

const root = fileURLToPath(new URL("..", import.meta.url));

/** @type {Record<string, import("vite").InlineConfig>} */
export const targets = {
  renderer: {
    root: `${root}renderer`,
    base: "./",
    plugins: [react(), tailwind()],
    build: { outDir: `${root}out/renderer`, emptyOutDir: true, target: "chrome130", chunkSizeWarningLimit: 4000 },
  },
};

/** @param {string[]} names */
export async function buildTargets(names = Object.keys(targets)) {
  await Promise.all(
    names.map(async (name) => {
      const target = targets[name];
      if (!target) throw new Error(`There is no build target "${name}". Known: ${Object.keys(targets).join(", ")}.`);
      await build({ root, configFile: false, logLevel: "warn", ...target });
    }),
  );
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? "").href) {
  const names = process.argv.slice(2);
  if (names.length === 0) await rm(`${root}out`, { recursive: true, force: true });
  await buildTargets(names.length > 0 ? names : undefined);
}
