/** Loaded by `--require` into the programs of a local start, so that they load fast and fail readably. */
require("./readable-errors.cjs");
require("./keep-compiled.cjs");
