/*
 * Proves that the splitter and the data reader give the same values at every chunk size, and that
 * one ping frame calls exactly the listeners its content asks for.
 */
import { expect, test, vi } from "vitest";
import { dataOfFrame, SseFrameSplitter } from "./event-frames";
import { tellPing } from "./pings";

test("frames come out whole, wherever the stream was cut", () => {
  const stream = 'event: a\ndata: {"n":1}\n\n: only a comment\r\n\r\ndata: {"n":\r\ndata: 2}\r\n\r\nda';
  // Size 1 splits even `\r\n\r\n` over four pushes, and the last size hands over the stream whole.
  // The closing `da` has no blank line after it, so it must stay out of the results.
  for (let size = 1; size <= stream.length; size++) {
    const frames = new SseFrameSplitter();
    const found: unknown[] = [];
    for (let at = 0; at < stream.length; at += size)
      found.push(...frames.push(stream.slice(at, at + size)).map(dataOfFrame));
    expect(found).toEqual([{ n: 1 }, undefined, { n: 2 }]);
  }
});

test.each([
  [{ tolvo_keepalive: true }, []],
  [{ tolvo_served: "0ff11e" }, [["family", "0ff11e"]]],
  [{ tolvo_served: "0FF11E00" }, [["active"]]],
  [{ tolvo_reasoning: "Hm." }, [["active"], ["reasoning", "Hm."]]],
  ["no JSON", [["active"]]],
])("a ping with %j tells %j", (ping, told) => {
  const listener = vi.fn();
  tellPing(`event: ping\ndata: ${typeof ping === "string" ? ping : JSON.stringify({ type: "ping", ...ping })}`, {
    onUpstreamPing: () => listener("active"),
    onUpstreamReasoning: (text) => listener("reasoning", text),
    onServedFamily: (tag) => listener("family", tag),
  });
  expect(listener.mock.calls).toEqual(told);
});
