/**
 * Loaded by `--require` into the programs of a local start: an error names the file and line of our sources. Node can do
 * so itself, but reads every bundle's source map at each start; here the first error does.
 */
const { existsSync, readFileSync } = require("node:fs");
const { SourceMap } = require("node:module");
const { dirname, resolve } = require("node:path");
const { fileURLToPath } = require("node:url");

/** @type {Map<string, SourceMap | undefined>} */
const maps = new Map();

Error.prepareStackTrace = (error, frames) => {
  // What lies below the loading of a module tells nothing. Some libraries ask for a stack there, just to see one.
  const loading = frames.findIndex((frame) => /^Module\._compile /.test(frame));
  const told = loading < 0 ? frames.length : loading;
  const lines = frames.map((frame, index) => `\n    at ${index < told ? inSources(frame) : frame}`);
  return Error.prototype.toString.call(error) + lines.join("");
};

function inSources(frame) {
  const name = frame.getFileName();
  const [line, column] = [frame.getLineNumber(), frame.getColumnNumber()];
  const file = name?.startsWith("file:") ? fileURLToPath(name) : name;
  const { originalSource, originalLine, originalColumn } = (file && mapOf(file)?.findEntry(line - 1, column - 1)) || {};
  if (!originalSource) return String(frame);
  const source = resolve(dirname(file), originalSource);
  return String(frame).replace(`${name}:${line}:${column}`, `${source}:${originalLine + 1}:${originalColumn + 1}`);
}

function mapOf(file) {
  if (!maps.has(file)) {
    maps.set(file, readMap(`${file}.map`));
  }
  return maps.get(file);
}

function readMap(file) {
  try {
    return existsSync(file) ? new SourceMap(JSON.parse(readFileSync(file, "utf8"))) : undefined;
  } catch {
    return undefined; // A build is just writing it. The error itself matters more.
  }
}
