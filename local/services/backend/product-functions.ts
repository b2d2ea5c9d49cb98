/// <reference types="vite/types/importMeta.d.ts" />
/** The firm's server functions, found when the program is built. */
import schema from "../../../backend/schema";

export const productSchema = schema;

// Names with a second dot are tests and their fixtures.
export const productModules = import.meta.glob<object>(["./**/*.ts", "!./**/*.*.ts", "!./_generated/**"], {
  base: "../../../backend",
  eager: true,
});
