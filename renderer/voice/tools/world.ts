/** What the tools act on: the window as it is when they are called, and the backend with the user's own rights. */
import type { ConvexReactClient } from "convex/react";
import type { Id } from "../../../backend/_generated/dataModel";
import type { Trails } from "./recent-places";
import type { Screen } from "./screen-address";

/** A finished utterance of the user and when its first sound was heard, without the wake phrase; no echo, no note of the application. */
export type SaidWords = { text: string; at: number };

export type VoiceWorld = {
  organizationId: () => Id<"organizations"> | undefined;
  screen: () => Screen;
  go: (address: string) => void;
  server: Pick<ConvexReactClient, "query" | "mutation">;
  /** The last three, the oldest first. */
  said: () => readonly SaidWords[];
  /** Puts a note into the conversation, which the assistant answers; without a conversation nobody gets it. */
  deliver: (note: string) => void;
  trails: Pick<Trails, "chats" | "places">;
};

export const lastWords = (world: Pick<VoiceWorld, "said">): string => world.said().at(-1)?.text ?? "";
