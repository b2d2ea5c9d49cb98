/** Where the user has been, so that "the last matter" and "my last chat" lead back. */
import { readStoredJson, writeStoredJson } from "../../kit";
import type { Screen } from "./screen-address";

type ChatVisit = { matterId: string; chatId: string };
type VoicePlace = { kind: "matter" | "client"; id: string };
export type Trails = ReturnType<typeof createTrails>;

const MOST_CHATS = 5;
const MOST_PLACES = 8;
const keyOf = (organizationId: string) => `tolvo.voice.places.${organizationId}`;

/** The newest first. */
export function createTrails() {
  let chats: readonly ChatVisit[] = [];
  let places: readonly VoicePlace[] = [];
  // The firm whose places are in memory; undefined until a visit first comes with an organization.
  let loadedFor: string | undefined;
  return {
    visit({ matterId, clientId, chatId }: Screen, organizationId: string | undefined): void {
      if (organizationId && organizationId !== loadedFor) {
        const isSwitched = loadedFor !== undefined;
        loadedFor = organizationId;
        // Replaces the whole list, so places of two firms never mix. Chats are not stored, so a
        // switch can only empty them.
        places = loadPlaces(organizationId);
        if (isSwitched) {
          chats = [];
          return; // For a moment the screen still shows the firm that was left.
        }
      }
      // Comes before the check on places, which returns early: a second chat on the same matter
      // must still be noted.
      if (matterId && chatId && chats[0]?.chatId !== chatId) {
        const others = chats.filter((visit) => visit.chatId !== chatId);
        chats = [{ matterId, chatId }, ...others].slice(0, MOST_CHATS);
      }
      const id = matterId ?? clientId;
      if (!id || places[0]?.id === id) return;
      const place: VoicePlace = { kind: matterId ? "matter" : "client", id };
      // Going back moves a place to the front instead of listing it twice: from A, B, C, a visit
      // to C makes C, A, B. A ninth place pushes out the oldest.
      places = [place, ...places.filter((other) => other.id !== id)].slice(0, MOST_PLACES);
      if (organizationId) writeStoredJson(keyOf(organizationId), places);
    },
    // Functions, because visit replaces the arrays; a list handed out earlier does not change.
    chats: () => chats,
    places: () => places,
  };
}

function loadPlaces(organizationId: string): VoicePlace[] {
  const stored = readStoredJson(keyOf(organizationId));
  // Broken entries go before the cut, so they take no room from good ones.
  return Array.isArray(stored) ? stored.filter(isPlace).slice(0, MOST_PLACES) : [];
}

function isPlace(entry: unknown): entry is VoicePlace {
  if (typeof entry !== "object" || entry === null) return false;
  const { kind, id } = entry as Record<string, unknown>;
  return (kind === "client" || kind === "matter") && typeof id === "string";
}
