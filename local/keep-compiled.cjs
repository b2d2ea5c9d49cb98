/**
 * Loaded by `--require` into the programs of a local start: keeps what the engine made of our large bundles, so that
 * the next start need not read millions of characters again. It lies beside them in `out/`, and goes with them.
 */
const { createHash } = require("node:crypto");
const { existsSync, readFileSync, renameSync, writeFileSync } = require("node:fs");
const Module = require("node:module");
const { dirname, join, sep } = require("node:path");
const { Script } = require("node:vm");

const BUILT = join(__dirname, "../out") + sep;
const LARGE_CHARACTERS = 100_000;
/** By then a start has used, and so compiled, the functions that a start uses. */
const KEEP_AFTER_MS = 2_000;

/** Where each program goes that was compiled in this run. @type {Map<Script, string>} */
const unkept = new Map();

// Newer versions of Node can do it themselves.
if (Module.enableCompileCache) Module.enableCompileCache(join(BUILT, "local/compiled"));
else {
  // A run may end before the time is up.
  process.once("exit", () => [...unkept.keys()].forEach(keep));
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
  });
  if (script.cachedDataRejected !== false) {
    unkept.set(script, kept);
    setTimeout(keep, KEEP_AFTER_MS, script).unref();
  }
  return script;
}

function keep(script) {
  const file = unkept.get(script);
  unkept.delete(script);
  try {
    const unfinished = `${file}.${process.pid}`;
    writeFileSync(unfinished, script.createCachedData());
    renameSync(unfinished, file);
  } catch (error) {
    // A new build may just have taken the folder away. Without it the next start is only slower.
    console.warn("[start] the compiled program could not be kept:", error.message);
  }
}
