/**
 * Loaded by `--require` ahead of other code: packages that require Electron themselves get the stand-in, where
 * they would otherwise try to download it. Real Electron answers them before this.
 */
const Module = require("node:module");
const { join } = require("node:path");

if (!process.versions.electron) {
  // Node raises the limit by itself when it starts.
  process.setFdLimit = () => {};
  const standIn = join(__dirname, "../../out/node_modules/electron/index.js");
  const resolve = Module._resolveFilename;
  Module._resolveFilename = function (name, ...rest) {
    return name === "electron" ? standIn : resolve.call(this, name, ...rest);
  };
}
