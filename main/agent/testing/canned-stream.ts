/** Replies of the model's interface without a network: what is measured on them is our own work and the client's. */

type Reply = { deltas: number; tool?: string };

/** Answers each request with the next reply, one chunk per event as a real stream comes. */
export function cannedFetch(replyTo: (call: number) => Reply): typeof globalThis.fetch {
  // One fetch keeps one counter across all its requests. The first request is call 0, and that
  // number also ends up in the tool call's id and path.
  const encoder = new TextEncoder();
  let calls = 0;
  return async () => {
    const call = calls++;
    const chunks = eventsOf(replyTo(call), call).map((event) =>
      encoder.encode(`event: ${event.type}\ndata: ${JSON.stringify(event)}\n\n`),
    );
    let next = 0;
    // The body hands over one event per pull and closes on the pull after the last one, when the
    // index has run past the end of the list.
    const body = new ReadableStream<Uint8Array>({
      pull(controller) {
        const chunk = chunks[next++];
        if (chunk) controller.enqueue(chunk);
        else controller.close();
      },
    });
    return new Response(body, { headers: { "content-type": "text/event-stream" } });
  };
}

/**
 * Builds a reply's events in the order they are sent. Two deltas and a tool make ten: start, text
 * block open, two deltas, close, three for the tool, message delta and stop. Without a tool there
 * are seven.
 */
function eventsOf({ deltas, tool }: Reply, call: number): { type: string; [field: string]: unknown }[] {
  const usage = { input_tokens: 100, output_tokens: deltas };
  const input = JSON.stringify({ path: `Exhibits/Exhibit ${call}.md` });
  // Built for every reply but sent only when a tool is named. The text block has index 0, so this
  // one must have 1.
  const toolEvents = [
    {
      type: "content_block_start",
      index: 1,
      content_block: { type: "tool_use", id: `call-${call}`, name: tool, input: {} },
    },
    { type: "content_block_delta", index: 1, delta: { type: "input_json_delta", partial_json: input } },
    { type: "content_block_stop", index: 1 },
  ];
  return [
    { type: "message_start", message: { id: "m", type: "message", role: "assistant", model: "m", content: [], usage } },
    { type: "content_block_start", index: 0, content_block: { type: "text", text: "" } },
    ...Array.from({ length: deltas }, () => ({
      type: "content_block_delta",
      index: 0,
      delta: { type: "text_delta", text: "and so the lease " },
    })),
    { type: "content_block_stop", index: 0 },
    ...(tool ? toolEvents : []),
    { type: "message_delta", delta: { stop_reason: tool ? "tool_use" : "end_turn", stop_sequence: null }, usage },
    { type: "message_stop" },
  ];
}
