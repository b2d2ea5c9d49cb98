/** Which older versions may not be installed over the running one. */
import { compareVersions, versionAtLeast } from "./versions";

/** Older versions can't read what newer ones have written. */
const DOWNGRADE_FLOOR = "0.3.9";

type DowngradeRefusal = "below-floor" | "below-policy-minimum";

/** Why an older version may not replace the running one; nothing when it may, or is not older. */
export function downgradeRefusal(
  offered: string,
  current: string,
  minimum: string | undefined,
): DowngradeRefusal | undefined {
  if (versionAtLeast(offered, current)) return undefined;
  if (compareVersions(offered, DOWNGRADE_FLOOR) < 0) return "below-floor";
  return minimum && compareVersions(offered, minimum) < 0 ? "below-policy-minimum" : undefined;
}
