/*
 * Checks that frames survive awkward cuts and an overlong remainder, and that each ping reader
 * answers only for its own kind of note.
 */
import { expect, test } from "vitest";
import { isKeepalivePing, pingReasoning, pingServedFamily, SseFrameSplitter } from "./ping-frames";

const ping = (data: object) => `event: ping\ndata: ${JSON.stringify({ type: "ping", ...data })}`;

test("frames come out whole, however the stream was cut", () => {
  const frames = new SseFrameSplitter();
  expect(frames.push("event: a\nda")).toEqual([]);
  // The first push left `da` behind, which this text completes to `data: 1`.
  expect(frames.push("ta: 1\r\n\r\nevent: b\n")).toEqual(["event: a\ndata: 1"]);
  expect(frames.push("\nrest")).toEqual(["event: b"]);
  // These 300,000 characters exceed the limit of 262,144, so the splitter drops them and the next
  // frame is `y` alone.
  frames.push("x".repeat(300_000));
  expect(frames.push("y\n\n")).toEqual(["y"]);
});

test.each([
  [{ tolvo_keepalive: true }, { alive: true }],
  [{ tolvo_served: "0ff11e" }, { served: "0ff11e" }],
  [{ tolvo_served: "0FF11E00" }, {}],
  [{ tolvo_reasoning: "Hm." }, { reasoning: "Hm." }],
])("a ping with %j", (data, expected) => {
  const frame = ping(data);
  expect([isKeepalivePing(frame), pingServedFamily(frame), pingReasoning(frame)]).toEqual([
    "alive" in expected,
    "served" in expected ? expected.served : undefined,
    "reasoning" in expected ? expected.reasoning : undefined,
  ]);
});
