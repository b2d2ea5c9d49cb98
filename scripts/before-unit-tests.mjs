/** Packages that require `electron` themselves get the built stand-in, so it has to be there. */
import { buildChanged } from "./changed-targets.mjs";

export default () => buildChanged(["shell", "shell-page"]);
