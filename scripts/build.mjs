/**
 * Builds the application into `out/`, or only the targets named on the command line. With `--packaged` the
 * build carries the addresses of its servers and knows no others; it goes to `out/packaged/`.
 */
import { execFileSync } from "node:child_process";
import { readdirSync, readFileSync } from "node:fs";
import { fileURLToPath, pathToFileURL } from "node:url";
import tailwind from "@tailwindcss/vite";
import react from "@vitejs/plugin-react";
import { build, runnerImport } from "vite";
import { firstWindow } from "./first-window.mjs";

const root = fileURLToPath(new URL("..", import.meta.url));

/** What a packaged build needs; `scripts/build.mjs --packaged` names those that are missing. */
const SETTINGS = [
  "MAIN_BACKEND_URL",
  "MAIN_GATEWAY_BASE_URL",
  "MAIN_WEB_URL",
  "MAIN_TOLVO_DOCS_BUCKET",
  // Where releases are downloaded, and who signs them: names as in their certificates, parted by "|".
  "MAIN_DOWNLOADS_URL",
  "MAIN_PUBLISHER_NAMES",
];

/** @type {Record<string, (out: string, isPackaged: boolean) => import("vite").InlineConfig>} */
const APPLICATION = {
  renderer: (out, isPackaged) => ({
    root: `${root}renderer`,
    base: "./",
    plugins: [
      react(),
      tailwind(),
      pdfData(),
      firstWindow(root),
      ...(isPackaged ? [ownPolicy(packagedServices())] : []),
    ],
    build: {
      outDir: `${out}renderer`,
      emptyOutDir: true,
      target: "chrome130",
      chunkSizeWarningLimit: 8000,
      // Through the kit's index a page would else load every piece there is, with the libraries they stand on.
      rolldownOptions: {
        treeshake: { moduleSideEffects: [{ test: /\/renderer\/kit\/.*\.tsx?$/, sideEffects: false }] },
      },
      ...readable(isPackaged),
    },
  }),
  main: (out, isPackaged) =>
    forNode(
      `${out}main`,
      {
        main: "main/main.ts",
        "draft-worker": "main/legal/citation-check/draft-worker.ts",
        "check-thread": "main/legal/paper-checks/check-thread.ts",
        "disk-thread": "main/workspace/intake/disk-thread.ts",
        "wake-word-worker": "main/voice/wake/listener.ts",
      },
      !isPackaged,
    ),
  // Apart from the main module, and free of packages: it has to work when an update has broken both.
  bootstrap: (out) => forNode(`${out}bootstrap`, { bootstrap: "main/shell/bootstrap/bootstrap.ts" }),
  // A sandboxed preload script is one classic file.
  preload: (out) => forNode(`${out}preload`, { preload: "bridge/preload.ts" }),
};

/** What plays the rest of the world on one machine; no part of it is ever packaged. */
/** @type {Record<string, (out: string) => import("vite").InlineConfig>} */
const LOCAL = {
  local: (out) =>
    forNode(
      `${out}local`,
      {
        launch: "local/launch.ts",
        services: "local/launch-services.ts",
        "storage-thread": "local/services/storage/storage-thread.ts",
        "word-thread": "local/services/texts/word/word-thread.ts",
      },
      true,
    ),
  // Found as `electron` by everything in `out/`, unless real Electron loads it.
  shell: (out) => forNode(`${out}node_modules/electron`, { index: "local/shell/index.ts" }),
  "shell-page": (out) => ({
    build: {
      outDir: `${out}shell-page`,
      target: "chrome130",
      lib: {
        entry: `${root}local/shell/page/index.ts`,
        formats: ["iife"],
        name: "shellPage",
        fileName: () => "page.js",
      },
    },
  }),
};

export const targetNames = Object.keys({ ...APPLICATION, ...LOCAL });

/** @param {string[]} names @param {boolean} isPackaged */
export async function buildTargets(names, isPackaged = false) {
  const out = isPackaged ? `${root}out/packaged/` : `${root}out/`;
  const define = constants(isPackaged);
  // A build that a test sets off is the same as any other: in mode "test" it would hold the slow React for developers.
  const mode = process.env.NODE_ENV;
  process.env.NODE_ENV = "production";
  await Promise.all(
    names.map(async (name) => {
      const target = { ...APPLICATION, ...(isPackaged ? {} : LOCAL) }[name];
      if (!target) throw new Error(`There is no build target "${name}". Known: ${targetNames.join(", ")}.`);
      await build({ root, configFile: false, logLevel: "warn", define, ...target(out, isPackaged) });
    }),
  );
  // Left as it is, the mode would reach every program started from here.
  if (mode === undefined) delete process.env.NODE_ENV;
  else process.env.NODE_ENV = mode;
}

/**
 * Fonts, character tables and a picture decoder, which the PDF library reads by name while it draws.
 * @returns {import("vite").Plugin}
 */
function pdfData() {
  const library = `${root}node_modules/pdfjs-dist/`;
  return {
    name: "pdf-data",
    generateBundle() {
      for (const folder of ["cmaps", "standard_fonts", "wasm"]) {
        const names = readdirSync(library + folder).filter((name) => folder !== "wasm" || name.endsWith(".js"));
        for (const name of names) {
          const source = readFileSync(`${library}${folder}/${name}`);
          this.emitFile({ type: "asset", fileName: `pdf/${folder}/${name}`, source });
        }
      }
    },
  };
}

/**
 * A packaged page lies in a file, for which the shell may send no headers, so it also carries the policy itself.
 * @param {import("../shared/service-addresses").ServiceAddresses} services
 * @returns {import("vite").Plugin}
 */
function ownPolicy(services) {
  return {
    name: "own-policy",
    async transformIndexHtml() {
      const { module } = await runnerImport(`${root}main/shell/content-policy.ts`, { configFile: false });
      const { cspFor } = /** @type {typeof import("../main/shell/content-policy")} */ (module);
      const content = cspFor(false, {
        ...services,
        gatewaySocket: new URL(services.gateway).origin.replace(/^http/, "ws"),
      });
      return [{ tag: "meta", attrs: { "http-equiv": "Content-Security-Policy", content }, injectTo: "head-prepend" }];
    },
  };
}

/** In a development build an error names the function and line it comes from. @param {boolean} isPackaged */
const readable = (isPackaged) => (isPackaged ? {} : { minify: false, sourcemap: true });

/** With programs, fonts or tables of their own, or needed only now and then. */
const WHOLE_PACKAGES = [
  "electron",
  "electron-log",
  "electron-updater",
  "libsql",
  "mammoth",
  "pdfkit",
  "playwright-core",
  "sherpa-onnx-node",
  // Asks for a stack while it loads: among our own code that would have the whole source map decoded.
  "prosemirror-model",
];

/**
 * As "cjs", whose compiled form Node can keep from one start to the next, and which it needn't search for exports.
 * @param {string} outDir @param {Record<string, string>} input
 */
function forNode(outDir, input, sourcemap = false) {
  return {
    plugins: [moduleKind()],
    // A start would read the other packages' hundreds of files one by one.
    ssr: { noExternal: /** @type {const} */ (true), external: WHOLE_PACKAGES },
    build: {
      outDir,
      emptyOutDir: true,
      ssr: true,
      target: "node20",
      minify: false,
      sourcemap,
      rolldownOptions: {
        // "use node" speaks to a hosted backend; here everything runs on Node.
        checks: { moduleLevelDirective: false },
        input: Object.fromEntries(Object.entries(input).map(([name, path]) => [name, `${root}${path}`])),
        output: {
          format: /** @type {const} */ ("cjs"),
          entryFileNames: "[name].js",
          chunkFileNames: "[name]-[hash].js",
          // A program that is loaded in its compiled form has no `import()`.
          dynamicImportInCjs: false,
          sourcemapExcludeSources: true, // They lie beside it, and the first error reads the whole map.
        },
      },
    },
  };
}

/**
 * Tells Node how to read the files of a folder.
 * @returns {import("vite").Plugin}
 */
function moduleKind() {
  const source = `${JSON.stringify({ type: "commonjs" })}\n`;
  return {
    name: "module-kind",
    generateBundle() {
      this.emitFile({ type: "asset", fileName: "package.json", source });
    },
  };
}

/** The servers that the build carries. */
function packagedServices() {
  const missing = SETTINGS.filter((name) => !process.env[name]);
  if (missing.length > 0) throw new Error(`A packaged build needs ${missing.join(", ")}.`);
  const [backend = "", gateway = "", web = "", bucket] = SETTINGS.map((name) => process.env[name]);
  const storage = `https://${bucket}.s3.${process.env.MAIN_TOLVO_DOCS_REGION || "us-east-1"}.amazonaws.com`;
  return { backend, gateway: gateway.replace(/\/+$/, ""), web, storage };
}

/** @param {boolean} isPackaged */
function constants(isPackaged) {
  return {
    __DEVELOPMENT_BUILD__: JSON.stringify(!isPackaged),
    ...(isPackaged ? { __BUILT_SERVICES__: JSON.stringify(packagedServices()) } : {}),
    __CRASH_REPORTS__: JSON.stringify(process.env.MAIN_CRASH_REPORTS_URL ?? ""),
    __RELEASES__: JSON.stringify({
      downloads: withoutSlash(process.env.MAIN_DOWNLOADS_URL),
      site: withoutSlash(process.env.MAIN_WEB_URL),
      publishers: (process.env.MAIN_PUBLISHER_NAMES ?? "").split("|").flatMap((name) => name.trim() || []),
    }),
    __BUILD__: JSON.stringify({ commit: commit(), builtAt: new Date().toISOString() }),
  };
}

const withoutSlash = (address = "") => address.replace(/\/+$/, "");

function commit() {
  try {
    /** @param {string[]} args */
    const git = (...args) => execFileSync("git", args, { cwd: root, encoding: "utf8", stdio: "pipe" }).trim();
    return git("rev-parse", "--short", "HEAD") + (git("status", "--porcelain", "--untracked-files=no") ? "+dirty" : "");
  } catch {
    return "unknown"; // built from an archive of the sources
  }
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? "").href) {
  const isPackaged = process.argv.includes("--packaged");
  const names = process.argv.slice(2).filter((argument) => !argument.startsWith("--"));
  await buildTargets(names.length > 0 ? names : isPackaged ? Object.keys(APPLICATION) : targetNames, isPackaged);
}
