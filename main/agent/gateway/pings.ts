/**
 * What the gateway tells while a model works: that it is busy, its reasoning, and which model family serves the call.
 */
import { dataOfFrame } from "./event-frames";

export type PingListeners = {
  /** The model works, though it writes nothing yet. */
  onUpstreamPing?: () => void;
  /** Its presence also asks the gateway for the model's reasoning. */
  onUpstreamReasoning?: (text: string) => void;
  /** The tag of the model family that serves the call. */
  onServedFamily?: (tag: string) => void;
};

type Ping = { type?: unknown; tolvo_keepalive?: unknown; tolvo_served?: unknown; tolvo_reasoning?: unknown };

export const isPing = (frame: string): boolean => /^event: ?ping/m.test(frame);

export function tellPing(frame: string, listeners: PingListeners): void {
  const { tolvo_keepalive, tolvo_served, tolvo_reasoning } = readPing(frame);
  // Says only that the connection lives, not that the model works.
  if (tolvo_keepalive === true) return;
  if (typeof tolvo_served === "string" && /^[0-9a-f]{6,32}$/.test(tolvo_served)) {
    listeners.onServedFamily?.(tolvo_served);
    return;
  }
  listeners.onUpstreamPing?.();
  if (typeof tolvo_reasoning === "string" && tolvo_reasoning) listeners.onUpstreamReasoning?.(tolvo_reasoning);
}

/** A ping that can't be read is one all the same. */
function readPing(frame: string): Ping {
  try {
    const ping = (dataOfFrame(frame) ?? {}) as Ping;
    return ping.type === "ping" ? ping : {};
  } catch {
    return {};
  }
}
