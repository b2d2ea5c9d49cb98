/**
 * Says of every source file, in a line, what it is for: "npm run map", or "npm run map renderer/chat" for a folder.
 *
 * The words are the files' own, so that this map can't fall behind them.
 */
import { execFileSync } from "node:child_process";
import { readFileSync } from "node:fs";

const SOURCES = /\.(ts|tsx|mjs|cjs|py)$/;
const NO_SOURCES = /\.test\.|\/_generated\/|\.d\.ts$/;
const FIRST_COMMENT = /\/\*\*([\s\S]*?)\*\/|"""([\s\S]*?)"""|^\/\/ (.*)$/m;
const EXPORT = /^export (?:default )?(?:async )?(?:function|const|class|type|interface) (\w+)/gm;

const paths = execFileSync("git", ["ls-files", ...process.argv.slice(2)], {
  encoding: "utf8",
}).split("\n");
for (const path of paths) {
  if (SOURCES.test(path) && !NO_SOURCES.test(path)) console.log(`${path}: ${purposeOf(readFileSync(path, "utf8"))}`);
}

/** @param {string} text */
function purposeOf(text) {
  const comment = FIRST_COMMENT.exec(text)?.slice(1).find(Boolean) ?? "";
  const [firstParagraph = ""] = comment
    .replace(/^\s*\* ?/gm, "")
    .trim()
    .split(/\n\s*\n/);
  const names = Array.from(text.matchAll(EXPORT), ([, name]) => name);
  return firstParagraph.replace(/\s+/g, " ") || names.join(", ");
}
