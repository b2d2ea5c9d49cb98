/*
 * Checks how tool calls end, which tools are refused, and which options, addresses and tokens may
 * enter a conversation. The dispatcher tests run on fake timers, so a limit of 15 s passes without
 * real waiting. Their helper writes events and results into one log, and the assertions compare
 * that log with the lines expected.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { assertGatewayToken, assertGatewayUrl, assertSessionConfigPolicy } from "./no-credentials";
import { ToolDispatcher } from "./tool-dispatcher";
import { type VoiceTool, validateTools } from "./tools";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const tool = (name: string, handler: VoiceTool["handler"], rest: Partial<VoiceTool> = {}): VoiceTool => ({
  name,
  description: "Does it.",
  inputSchema: { type: "object" },
  handler,
  ...rest,
});

/**
 * Events are logged as name and phase, results as call id and content or message. The tools pass
 * through validateTools first, so a test tool needs a valid name too.
 */
function dispatcher(...tools: VoiceTool[]) {
  const log: string[] = [];
  const calls = new ToolDispatcher(validateTools(tools), {
    onEvent: ({ phase, name }) => log.push(`${name} ${phase}`),
    onResult: (id, result) =>
      log.push(`${id} ${result.status === "ok" ? JSON.stringify(result.content) : result.message}`),
  });
  return { calls, log };
}

test("every call has one end, and the model hears of it", async () => {
  const { calls, log } = dispatcher(
    tool("quick", () => undefined),
    tool("stuck", () => new Promise(() => {})),
    tool("broken", () => Promise.reject(new Error("x".repeat(600)))),
    tool("odd", () => () => {}),
  );
  for (const name of ["quick", "stuck", "broken", "odd", "none"]) calls.dispatch(name, name, {});
  // Five calls were made, but "none" is no registered tool and never counts as running.
  expect(calls.count()).toBe(4);
  await vi.advanceTimersByTimeAsync(15_000);
  expect(calls.count()).toBe(0);
  // Sorted, so the order in which the calls end does not matter. Only "stuck" lasts beyond 1000 ms
  // and gets a slow line; the error of 600 characters is cut to 500 and an ellipsis.
  expect(log.filter((line) => !line.endsWith("started")).sort()).toEqual([
    "broken failed",
    `broken ${"x".repeat(500)}…`,
    "none failed",
    'none unknown tool "none"',
    "odd failed",
    "odd tool result is not JSON-serializable",
    "quick finished",
    "quick null",
    "stuck slow",
    "stuck timed-out",
    'stuck tool "stuck" did not finish within 15000 ms',
  ]);
});

test("a stopped conversation tells its calls to end and hears no more of them", async () => {
  let signal: AbortSignal | undefined;
  const { calls, log } = dispatcher(
    tool("work", (_, context) => {
      signal = context.signal;
      return new Promise((done) => setTimeout(done, 50));
    }),
  );
  calls.dispatch("1", "work", {});
  calls.stop();
  // Both hold before any timer runs: stop() aborts and empties the set synchronously.
  expect([signal?.aborted, calls.count()]).toEqual([true, 0]);
  // Goes past the 50 ms of the handler, so that its late answer would show in the log if it were
  // passed on.
  await vi.advanceTimersByTimeAsync(100);
  calls.dispatch("2", "work", {});
  expect(log).toEqual(["work started", "work aborted"]);
});

test.each([
  [[tool("a-b", () => 0)], /must match/],
  [[tool("a", () => 0), tool("a", () => 0)], /registered twice/],
  [[tool("a", () => 0, { description: " " })], /needs a description/],
])("a tool that the model could not call is refused", (tools, why) => expect(() => validateTools(tools)).toThrow(why));

test("no credential and no open address gets into a conversation", () => {
  // Neither capitals, hyphens, spaces nor underscores get such a name through, and the error
  // quotes it as it was written.
  for (const name of ["apiKey", "API-KEY", "pass word", "secret_access_key", "profile"]) {
    expect(() => assertSessionConfigPolicy({ [name]: "x" }), name).toThrow(`"${name}" is not an accepted option`);
  }
  assertSessionConfigPolicy({ tokenProvider: 1, gatewayUrl: 1 });
  // Plain ws passes here for the local machine, while the list below expects it to be refused for
  // a remote host. There wss fails as well, with a user and password or with a signing parameter
  // in the query.
  for (const url of ["wss://gateway.example/session", "ws://localhost:1/", "ws://[::1]/"]) assertGatewayUrl(url);
  for (const url of [
    "gateway",
    "ws://gateway.example",
    "wss://me:x@gateway.example",
    "wss://g.example/?X-Amz-Date=1",
  ]) {
    expect(() => assertGatewayUrl(url), url).toThrow(/^gatewayUrl/);
  }
  assertGatewayToken("voice-4f");
  for (const token of ["a1".repeat(20), ` ASIA${"B2".repeat(8)}`]) expect(() => assertGatewayToken(token)).toThrow();
});
