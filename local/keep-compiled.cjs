/**
 * Loaded by `--require` into the programs of a local start: keeps what the engine made of our large bundles, so that
 * the next start need not read millions of characters again. It lies beside them in `out/`, and goes with them.
 */
const { createHash } = require("node:crypto");
const { readFileSync, renameSync, rmSync, writeFileSync } = require("node:fs");
const Module = require("node:module");
const { dirname, join, sep } = require("node:path");
const { Script } = require("node:vm");
const { threadId } = require("node:worker_threads");

const BUILT = join(__dirname, "../out") + sep;
const LARGE_CHARACTERS = 100_000;
/** By then a start has used, and so compiled, the functions that a start uses. */
const KEEP_AFTER_MS = 2_000;

const DIGEST_BYTES = 20;

/** The programs that were compiled in this run. @type {Map<Script, { text: string, file: string }>} */
const unkept = new Map();
// A run may end before the time is up.
process.once("exit", () => [...unkept.keys()].forEach(keep));

const compile = Module.prototype._compile;
Module.prototype._compile = function (text, file, ...rest) {
  if (text.length < LARGE_CHARACTERS || !file.startsWith(BUILT)) return compile.call(this, text, file, ...rest);
  const script = compileOnce(text, file);
  const run = script.runInThisContext();
  return run.call(this.exports, this.exports, Module.createRequire(file), this, file, dirname(file));
};

function compileOnce(text, file) {
  const script = new Script(Module.wrap(text), {
    filename: file,
    columnOffset: -Module.wrapper[0].length,
    cachedData: readKept(text, file),
  });
  if (script.cachedDataRejected !== false) {
    unkept.set(script, { text, file });
    setTimeout(keep, KEEP_AFTER_MS, script).unref();
  }
  return script;
}

/** The engine compares no more than the length of the text, and a file that a power cut has damaged would kill it. */
const digestOf = (text, compiled) => createHash("sha1").update(text).update(compiled).digest();

function readKept(text, file) {
  try {
    const kept = readFileSync(`${file}.compiled`);
    const compiled = kept.subarray(DIGEST_BYTES);
    return digestOf(text, compiled).equals(kept.subarray(0, DIGEST_BYTES)) ? compiled : undefined;
  } catch {
    return undefined; // Not there yet, or another account's.
  }
}

function keep(script) {
  const { text, file } = unkept.get(script) ?? {};
  if (!file) return;
  unkept.delete(script);
  const unfinished = `${file}.${process.pid}.${threadId}`;
  try {
    const compiled = script.createCachedData();
    writeFileSync(unfinished, Buffer.concat([digestOf(text, compiled), compiled]));
    renameSync(unfinished, `${file}.compiled`);
  } catch (error) {
    rmSync(unfinished, { force: true });
    // A new build may just have taken the folder away. Without it the next start is only slower.
    console.warn("[start] the compiled program could not be kept:", error.message);
  }
}
