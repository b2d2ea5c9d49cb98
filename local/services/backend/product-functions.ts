/// <reference types="vite/types/importMeta.d.ts" />
/** The firm's server functions, found when the program is built. */
import schema from "../../../backend/schema";

export const productSchema = schema;

export const productModules = import.meta.glob<object>(
  ["../../../backend/**/*.ts", "!**/*.test.ts", "!**/_generated/**", "!**/schema/**", "!**/schema.ts"],
  { eager: true, base: "../../../backend" },
);
