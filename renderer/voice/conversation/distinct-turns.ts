/** Keeps all spoken turns apart although each connection counts them anew. */
import type { VoiceProtocol, VoiceProtocolEvent } from "../session/protocol";

/** Counted on through all conversations of the window: what was decided on a turn must not meet another's. */
let connections = 0;

/**
 * A protocol counts its turns anew on every connection, and a conversation has many: the connection's number goes in
 * front. `onAudio` hears of every piece of sound whether it is what the gateway plays while a tool runs.
 */
export function distinctTurns(protocol: VoiceProtocol, onAudio: (isHoldLine: boolean) => void): VoiceProtocol {
  return {
    ...protocol,
    open(setup, output) {
      const connection = ++connections;
      const emit = (event: VoiceProtocolEvent) => {
        if (event.type === "audio") onAudio(event.turnId.startsWith("hold-"));
        output.emit("turnId" in event ? { ...event, turnId: `${connection}:${event.turnId}` } : event);
      };
      return protocol.open(setup, { ...output, emit });
    },
  };
}
