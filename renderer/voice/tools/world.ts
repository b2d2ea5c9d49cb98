/** What the tools act on: the window as it is when they are called, and the backend with the user's own rights. */
import type { ConvexReactClient } from "convex/react";
import type { Id } from "../../../backend/_generated/dataModel";
import { isToldByUser } from "../../../shared/chats/said-by-user";
import type { Trails } from "./recent-places";
import type { Screen } from "./screen-address";

/** A finished utterance of the user and when its first sound was heard, without the wake phrase; no echo, no note of the application. */
export type SaidWords = { text: string; at: number };

export type VoiceWorld = {
  organizationId: () => Id<"organizations"> | undefined;
  screen: () => Screen;
  /** False when the user is first asked about unsaved text. */
  go: (address: string) => boolean;
  server: Pick<ConvexReactClient, "query" | "mutation">;
  /** The last three, the oldest first. */
  said: () => readonly SaidWords[];
  /** Puts a note into the conversation, which the assistant answers; without a conversation nobody gets it. */
  deliver: (note: string) => void;
  trails: Pick<Trails, "chats" | "places">;
};

export const lastWords = (world: Pick<VoiceWorld, "said">): string => world.said().at(-1)?.text ?? "";

/**
 * Whether the user has said this, be it in other order. A chat takes what is put into it for its user's own wish, and the
 * model may have it from the name of a file or from an answer that quotes a paper.
 */
export const hasSaid = (world: Pick<VoiceWorld, "said">, text: string): boolean =>
  isToldByUser(
    world.said().map((words) => words.text),
    text,
  );
