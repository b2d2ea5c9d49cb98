/*
 * Drives the retry loop of resilientFetch through a played fetch and sleep, so no request leaves
 * the machine and most waits are only recorded. Each test reads back what was sent, how long the
 * waits were and which retries were announced.
 */
import { expect, test } from "vitest";
import { backendResilientFetch, type ResilientOptions, type Retry, resilientFetch } from "./network";

const dropped = () => new TypeError("fetch failed", { cause: Object.assign(new Error("x"), { code: "ECONNRESET" }) });

/** Plays the far side: each request gets the next answer, the last one for ever. */
function playServer(...answers: (Response | Error)[]) {
  const sent: string[] = [];
  const waits: number[] = [];
  const retries: Retry[] = [];
  const options: ResilientOptions = {
    fetch: async (address) => {
      // The index is taken before the request is recorded: with two answers, requests one to four
      // get 0, 1, 1, 1.
      const answer = answers[Math.min(sent.length, answers.length - 1)];
      sent.push(String(address));
      if (!answer || answer instanceof Error) throw answer;
      // A body can be read once, and resilientFetch drains a busy answer before it retries, so a
      // repeated answer must be a fresh copy.
      return answer.clone();
    },
    sleep: async (ms) => void waits.push(ms),
    onRetry: (retry) => retries.push(retry),
  };
  return { options, sent, waits, retries };
}

test("a read rides out a dropped connection, waiting longer each time", async () => {
  const server = playServer(dropped(), dropped(), new Response("fine"));
  const response = await resilientFetch("https://files.example/a", {}, server.options);
  expect(await response.text()).toBe("fine");
  expect(server.waits).toHaveLength(2);
  for (const [wait, base] of [
    [server.waits[0], 500],
    [server.waits[1], 1000],
  ] as const) {
    // Jitter spreads 500 ms over 375 to 625, and 1000 ms over 750 to 1250.
    expect(wait).toBeGreaterThanOrEqual(base * 0.75);
    expect(wait).toBeLessThanOrEqual(base * 1.25);
  }
});

test("a busy server is asked again when it says, but within half a minute, and its last answer is handed on", async () => {
  const server = playServer(new Response("", { status: 503, headers: { "retry-after": "120" } }));
  const response = await resilientFetch("https://files.example/a", {}, server.options);
  expect(response.status).toBe(503);
  // 120 seconds are cut to 30,000 ms and get no jitter, so the match can be exact. The fourth
  // answer is returned, not retried, which leaves three entries.
  expect(server.retries).toEqual([1, 2, 3].map((attempt) => ({ attempt, reason: "HTTP 503", delayMs: 30_000 })));
});

test("what may change something is sent once", async () => {
  const busy = playServer(new Response("", { status: 503 }));
  expect((await resilientFetch("https://a.example/x", { method: "POST" }, busy.options)).status).toBe(503);
  expect(busy.sent).toHaveLength(1);

  const gone = playServer(dropped());
  await expect(resilientFetch("https://a.example:8443/x", { method: "POST" }, gone.options)).rejects.toThrow(
    "Network request to a.example:8443 failed after 4 attempts — check your connection and try again. (fetch failed)",
  );
  expect(gone.sent).toHaveLength(1);
  await expect(resilientFetch("https://a.example/x", {}, { ...gone.options, attempts: 1 })).rejects.toThrow(
    "failed after 1 attempt —",
  );
});

test("the backend's reads are repeated, its mutations are not", async () => {
  // Both routes are sent as POST, so the path alone decides the count.
  for (const [route, count] of [
    ["query", 4],
    ["mutation", 1],
  ] as const) {
    const server = playServer(dropped());
    const request = backendResilientFetch(server.options)(`https://name.convex.cloud/api/${route}`, { method: "POST" });
    await expect(request).rejects.toThrow(`failed after ${count} attempt`);
    expect(server.sent).toHaveLength(count);
  }
});

test("a caller who gives up gets their own error at once, also while a retry waits", async () => {
  const stop = new AbortController();
  const server = playServer(dropped());
  const request = resilientFetch(
    "https://a.example/x",
    { signal: stop.signal },
    {
      ...server.options,
      sleep: undefined,
      backoffMs: 60_000,
      // onRetry runs before the wait begins, so setImmediate puts the abort inside it. With sleep
      // undefined the real wait is used, which would otherwise last at least 45 seconds.
      onRetry: () => setImmediate(() => stop.abort(new Error("The chat was closed"))),
    },
  );
  await expect(request).rejects.toThrow("The chat was closed");
  expect(server.sent).toHaveLength(1);
});
