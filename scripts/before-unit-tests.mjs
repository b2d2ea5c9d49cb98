/** Packages that require `electron` themselves get the built stand-in, and one test starts the built entry. */
import { buildChanged } from "./changed-targets.mjs";

export default () => buildChanged(["bootstrap", "shell", "shell-page"]);
