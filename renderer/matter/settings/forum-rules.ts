/** Which courts a matter's settings offer for the chosen court system and state, in a line below the field. */
import { courtsFor, stateNameFor } from "../../../shared/legal/courts/forums";

type Forum = { courtSystem: string; stateCode: string | undefined };

export function courtNote({ courtSystem, stateCode }: Forum): string | undefined {
  if (courtSystem === "arbitration") return "Type the forum (e.g. AAA, JAMS, FINRA).";
  if (courtSystem === "federal") {
    return stateCode
      ? "Federal districts in this state. Clear the jurisdiction to see all 94."
      : "All 94 federal districts.";
  }
  if (courtSystem !== "state") return undefined;
  if (!stateCode) return "Pick the jurisdiction first.";
  const state = stateNameFor(stateCode);
  return courtsFor(stateCode, courtSystem).length > 0
    ? `${state} state courts. Switch to Federal for the federal districts.`
    : `No court list for ${state} yet — type the court as it appears in the caption.`;
}
