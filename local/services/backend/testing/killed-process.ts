/** Runs a backend until somebody kills it. Started with the folder of its records; prints its address. */
import { startBackend } from "../index";
import { modules, schema } from "./notebook";

const { url } = await startBackend({
  data: process.argv[2] ?? "",
  verifyToken: async () => "invalid",
  now: Date.now,
  modules,
  schema,
});
console.log(url);
