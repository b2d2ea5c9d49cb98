/** Loaded ahead of the desktop process's own code, by `--require`. */
const Module = require("node:module");
const { join } = require("node:path");

// Whoever started this process is gone: nothing may stay behind.
if (process.channel) {
  process.on("disconnect", () => process.exit(0));
  process.channel.unref();
}

// Packages that require Electron themselves would try to download it; real Electron answers them before this.
if (!process.versions.electron) {
  // Node raises the limit by itself when it starts.
  process.setFdLimit = () => {};
  const standIn = join(__dirname, "../../out/node_modules/electron/index.cjs");
  const resolve = Module._resolveFilename;
  Module._resolveFilename = function (name, ...rest) {
    return name === "electron" ? standIn : resolve.call(this, name, ...rest);
  };
}
