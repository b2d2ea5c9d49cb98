/** Keeps the start fast: refuses a build whose first window loads what only later screens need. */
import { relative } from "node:path";

/** What the first screen stands on. Everything else comes with the page that uses it. */
const PACKAGES = ["convex", "lucide-react", "react", "react-dom", "react-router"];

/**
 * @param {string} root
 * @returns {import("vite").Plugin}
 */
export function firstWindow(root) {
  return {
    name: "first-window",
    generateBundle(_options, bundle) {
      const files = new Set(Object.keys(bundle).filter((name) => chunkOf(bundle[name])?.isEntry));
      for (const name of files) for (const next of chunkOf(bundle[name])?.imports ?? []) files.add(next);
      const loaded = new Set([...files].flatMap((name) => chunkOf(bundle[name])?.moduleIds ?? []));
      const packages = new Set([...loaded].map(packageOf));
      /** @param {string} id */
      const isForLater = (id) => {
        const name = packageOf(id);
        if (name) return packages.has(name) && !PACKAGES.includes(name);
        return loaded.has(id) && (this.getModuleInfo(id)?.dynamicImporters.length ?? 0) > 0;
      };
      const refused = [...loaded].flatMap((from) => {
        const imported = packageOf(from) ? [] : (this.getModuleInfo(from)?.importedIds ?? []);
        return imported.filter(isForLater).map((id) => `${relative(root, from)} imports ${relative(root, id)}`);
      });
      if (refused.length === 0) return;
      this.error(`The first window would load what only later screens need (see lazyPart):\n${refused.join("\n")}`);
    },
  };
}

/** @param {string} id */
const packageOf = (id) => /.*\/node_modules\/((?:@[^/]+\/)?[^/]+)/.exec(id)?.[1];

/** @param {import("vite").Rolldown.OutputChunk | import("vite").Rolldown.OutputAsset | undefined} file */
const chunkOf = (file) => (file?.type === "chunk" ? file : undefined);
