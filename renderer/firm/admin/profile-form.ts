/** How the firm's stored profile fills its form, and which changes a save sends. */
import { stateNameFor } from "../../../shared/legal/courts/forums";
import type { UserOrganization } from "../../platform/session/user";
import { DEFAULT_TIME_ZONE, haveSameEntries, normalizePracticeAreas } from "../firm-details";

export type FirmProfile = {
  name: string;
  website: string;
  primaryState: string;
  timeZone: string;
  practiceAreas: string[];
};
export type ProfileEdits = Partial<FirmProfile>;

type StoredFields = Pick<UserOrganization, "name"> &
  Partial<Pick<UserOrganization, "website" | "primaryState" | "timeZone" | "practiceAreas">>;

export const storedProfile = (firm: StoredFields): FirmProfile => ({
  name: firm.name,
  website: firm.website ?? "",
  // Some firms stored the state's two letters.
  primaryState: stateNameFor(firm.primaryState) ?? firm.primaryState ?? "",
  timeZone: firm.timeZone ?? DEFAULT_TIME_ZONE,
  practiceAreas: normalizePracticeAreas(firm.practiceAreas),
});

/** What a save sends: touched fields that differ from the record. Nothing when there are none. */
export function changesOf(stored: FirmProfile, edits: ProfileEdits): ProfileEdits | undefined {
  const [name, website] = [edits.name?.trim(), edits.website?.trim()];
  const { primaryState, timeZone, practiceAreas } = edits;
  const changes = {
    ...(name !== undefined && name !== stored.name && { name }),
    ...(website !== undefined && website !== stored.website && { website }),
    ...(primaryState && primaryState !== stored.primaryState && { primaryState }),
    ...(timeZone && timeZone !== stored.timeZone && { timeZone }),
    ...(practiceAreas && !haveSameEntries(practiceAreas, stored.practiceAreas) && { practiceAreas }),
  };
  return Object.keys(changes).length > 0 ? changes : undefined;
}
