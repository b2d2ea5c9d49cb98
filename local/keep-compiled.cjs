/**
 * Loaded by `--require` into the programs of a local start: keeps what the engine made of our large bundles, so that
 * the next start need not read millions of characters again. It lies beside them in `out/`, and goes with them.
 */
const { createHash } = require("node:crypto");
const { existsSync, readFileSync, renameSync, writeFileSync } = require("node:fs");
const Module = require("node:module");
const { dirname, join, sep } = require("node:path");
const { constants, Script } = require("node:vm");

const BUILT = join(__dirname, "../out") + sep;
const LARGE_CHARACTERS = 100_000;
/** By then a start has used, and so compiled, the functions that a start uses. */
const KEEP_AFTER_MS = 2_000;

// Newer versions of Node can do it themselves.
if (Module.enableCompileCache) Module.enableCompileCache(join(BUILT, "local/compiled"));
else {
  const compile = Module.prototype._compile;
  Module.prototype._compile = function (text, file, ...rest) {
    if (text.length < LARGE_CHARACTERS || !file.startsWith(BUILT)) return compile.call(this, text, file, ...rest);
    const script = compileOnce(text, file);
    const run = script.runInThisContext();
    return run.call(this.exports, this.exports, Module.createRequire(file), this, file, dirname(file));
  };
}

function compileOnce(text, file) {
  // The engine itself compares no more than the length.
  const kept = `${file}.${createHash("sha1").update(text).digest("hex")}.compiled`;
  const script = new Script(Module.wrap(text), {
    filename: file,
    columnOffset: -Module.wrapper[0].length,
    cachedData: existsSync(kept) ? readFileSync(kept) : undefined,
    importModuleDynamically: constants.USE_MAIN_CONTEXT_DEFAULT_LOADER,
  });
  if (script.cachedDataRejected !== false) setTimeout(() => keep(script, kept), KEEP_AFTER_MS).unref();
  return script;
}

function keep(script, file) {
  try {
    const unfinished = `${file}.${process.pid}`;
    writeFileSync(unfinished, script.createCachedData());
    renameSync(unfinished, file);
  } catch (error) {
    // A new build may just have taken the folder away. Without it the next start is only slower.
    console.warn("[start] the compiled program could not be kept:", error.message);
  }
}
