/** The notes that the gateway slips between a model's stream events, in frames that model clients pass over. */

/** A frame that never ends must not fill the memory. */
const MAX_CARRY = 256 * 1024;

/** Cuts a stream of server-sent events into frames, however its chunks are cut. */
export class SseFrameSplitter {
  #rest = "";

  /** The frames that this text completes. */
  push(text: string): string[] {
    const pieces = (this.#rest + text).split(/\r?\n\r?\n/);
    this.#rest = pieces.pop() ?? "";
    if (this.#rest.length > MAX_CARRY) this.#rest = "";
    return pieces;
  }
}

/** Says only that the connection lives, not that the model works. */
export function isKeepalivePing(frame: string): boolean {
  return dataOf(frame)[0]?.tolvo_keepalive === true;
}

/** The tag of the model family that serves the call. */
export function pingServedFamily(frame: string): string | undefined {
  const isFamily = (value: unknown) => typeof value === "string" && /^[0-9a-f]{6,32}$/.test(value);
  return textOf(dataOf(frame).find((data) => isFamily(data?.tolvo_served))?.tolvo_served);
}

export function pingReasoning(frame: string): string | undefined {
  return textOf(dataOf(frame).find((data) => textOf(data?.tolvo_reasoning))?.tolvo_reasoning);
}

type Ping = { type: "ping"; tolvo_keepalive?: unknown; tolvo_served?: unknown; tolvo_reasoning?: unknown };

/** One entry per data line, without a value where the line is no ping. */
function dataOf(frame: string): (Ping | undefined)[] {
  return frame
    .split(/\r?\n/)
    .filter((line) => line.startsWith("data:"))
    .map((line) => {
      try {
        const data = JSON.parse(line.slice("data:".length));
        return data?.type === "ping" ? data : undefined;
      } catch {
        return undefined;
      }
    });
}

const textOf = (value: unknown) => (typeof value === "string" && value !== "" ? value : undefined);
