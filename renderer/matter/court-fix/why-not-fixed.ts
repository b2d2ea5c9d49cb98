/** What the user is told when a filing could not be brought into its court's format. */
import type { ConformFileResult } from "../../../bridge/records";

export const REASON: Record<Extract<ConformFileResult, { ok: false }>["reason"], string> = {
  "file-in-use": "The file is open in another app. Close it in Word, then try again.",
  "no-court": "Tolvo couldn't tell which court this filing is for, so it can't apply the court's rules.",
  "nothing-to-fix": "Nothing Tolvo can fix automatically is left in this file.",
  "not-a-filing": "This file doesn't read as a court filing.",
  failed: "Tolvo couldn't fix this file. Ask Tolvo to rebuild it to the court's rules.",
};
