/** Loaded by `--require` into every program of a start: when the launcher is gone, nothing may stay behind. */
process.on("disconnect", () => process.exit(0));
// The channel alone must not keep the program alive.
process.channel?.unref();
