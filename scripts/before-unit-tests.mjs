/**
 * Builds what unit tests start: the stand-in for `electron`, which some packages require themselves, and the built
 * entry.
 */
import { buildChanged } from "./changed-targets.mjs";

export default () => buildChanged(["bootstrap", "shell", "shell-page"]);
