/** `npm start`: sets up what is missing, builds what changed, then hands over to the launcher. */
import { installOfficePrograms, setUp } from "./set-up.mjs";

setUp();
installOfficePrograms();
const { buildChanged } = await import("./changed-targets.mjs");
await buildChanged();
// Named by a variable, because the type check runs without a build.
const launcher = "../out/local/launch.js";
const { launch } = await import(launcher);
await launch(process.argv.slice(2));
