/** Builds a piece of the application as it is built to run: loaded in any other way it would be slower. */
import { join } from "node:path";
import { build, runnerImport } from "vite";

const root = join(import.meta.dirname, "../..");

/**
 * @param {string} name of the benchmark, and so of the folder
 * @param {string[] | Record<string, string>} input what to build; a record also says what each is called
 * @returns {Promise<string>} the folder with the built files
 */
export async function buildForBench(name, input) {
  const outDir = join(root, "out/bench", name);
  await build({
    root,
    configFile: false,
    logLevel: "warn",
    build: {
      ssr: true,
      outDir,
      target: "node20",
      // A thread is looked for beside whoever starts it.
      rolldownOptions: { input, output: { chunkFileNames: "[name]-[hash].js" } },
    },
  });
  return outDir;
}

/** The module at this path, without a build. @param {string} path @returns {Promise<any>} */
export const load = async (path) =>
  (await runnerImport(join(root, path), { configFile: false, logLevel: "warn" })).module;
