/** The one-call form: the desktop process sends one query, mutation or action as a POST. */
import type { IncomingMessage, Server, ServerResponse } from "node:http";
import type { JSONValue } from "convex/values";
import { isSentTo } from "../../../shared/own-address";
import { toFailure } from "./errors";
import type { Call, Runner } from "./runner";
import { identify, RefusedToken, type VerifyToken } from "./tokens";

/** Tells a function's failure from one of the server or the network. */
const STATUS_FUNCTION_FAILED = 560;
/**
 * 33,554,432 bytes, counted as they arrive and before anything is parsed.
 */
const MAX_BODY_BYTES = 32 << 20;

type Answer = { status: number; body: string | object };

/** Decides what each POST is answered. */
export function answerCalls(
  server: Server,
  runner: Runner,
  verifyToken: VerifyToken,
  advanceClock: (ms: number) => Promise<void>,
): void {
  // All three give the result as JSON text. A query's answer carries more than its value, so that
  // is taken out here.
  const runs: Record<string, (call: Call) => Promise<string>> = {
    "/api/query": async (call) => (await runner.query(call)).value,
    "/api/mutation": (call) => runner.mutation(call),
    "/api/action": (call) => runner.action(call),
  };

  // The address, the path and the method are checked before the body is read, so a request for the
  // wrong place costs no buffering.
  async function answer(request: IncomingMessage): Promise<Answer> {
    if (!isSentTo("localhost", request)) return { status: 421, body: "This service answers only to its own address." };
    // A request line usually holds just a path, which URL cannot parse without a base. Taking the
    // pathname drops any query string.
    const path = new URL(request.url ?? "/", "http://localhost").pathname;
    const run = runs[path];
    if (request.method !== "POST" || (!run && path !== "/local/clock")) return { status: 404, body: "Not found" };
    const body = await readBody(request);
    if (body === undefined) return { status: 400, body: "The request needs a JSON body." };
    return run ? runFunction(run, request, body) : moveClock(request, body);
  }

  async function runFunction(run: (call: Call) => Promise<string>, request: IncomingMessage, body: JSONValue) {
    const { path: name, args } = body as { path?: unknown; args?: unknown };
    if (typeof name !== "string") return { status: 400, body: "The request names no function." };
    // Arguments may come in a list or bare: [{"a": 1}] and {"a": 1} both give {"a": 1}. Missing
    // arguments and an empty list become {}.
    const [firstArgument = {}] = Array.isArray(args) ? args : [args as JSONValue];
    const bearer = /^Bearer (.+)$/i.exec(request.headers.authorization ?? "")?.[1];
    try {
      // A header that is there but has another form is refused. Without this check such a caller
      // would run as nobody, just like one who sent no header.
      if (request.headers.authorization && !bearer) throw new RefusedToken("InvalidAuthHeader");
      const identity = bearer ? await identify(verifyToken, bearer) : null;
      const value = await run({ name, args: firstArgument, identity, isFromClient: true });
      // The value is JSON text already, so it is put in as it stands instead of being parsed and
      // written again.
      return { status: 200, body: `{"status":"success","logLines":[],"value":${value}}` };
    } catch (error) {
      // Has to come before the general case, or a refused token would be answered as a failed
      // function.
      if (error instanceof RefusedToken) return { status: 401, body: { code: error.code, message: error.message } };
      return { status: STATUS_FUNCTION_FAILED, body: { status: "error", logLines: [], ...toFailure(name, error) } };
    }
  }

  async function moveClock(request: IncomingMessage, body: JSONValue): Promise<Answer> {
    const { advanceMs } = body as { advanceMs?: unknown };
    // A page of another origin cannot send this type without asking first.
    const isJson = request.headers["content-type"]?.startsWith("application/json");
    // Zero is accepted. NaN fails the comparison and Infinity the second test, so the clock can
    // neither go back nor lose its value.
    if (!isJson || typeof advanceMs !== "number" || !(advanceMs >= 0 && Number.isFinite(advanceMs))) {
      return { status: 400, body: 'Send JSON like {"advanceMs": 60000}.' };
    }
    await advanceClock(advanceMs);
    return { status: 200, body: { now: runner.now() } };
  }

  // Nobody awaits this handler's promise, so whatever the answer throws has to be caught here. The
  // details go to the log and the caller gets a plain 500.
  server.on("request", async (request, response) => {
    try {
      send(response, await answer(request));
    } catch (error) {
      console.error("A request failed:", error);
      send(response, { status: 500, body: "Server Error" });
    }
  });
}

function send(response: ServerResponse, { status, body }: Answer): void {
  // A text that begins with a brace is sent as JSON, which is how a function's ready-made answer
  // gets its type. Plain messages must therefore not begin with one.
  const isJson = typeof body === "object" || body.startsWith("{");
  response.writeHead(status, { "content-type": isJson ? "application/json" : "text/plain; charset=utf-8" });
  response.end(typeof body === "object" ? JSON.stringify(body) : body);
}

/**
 * Gives undefined for a body that is too long, empty, not JSON, or a bare value such as 5 or null.
 * Lists pass as well as objects.
 */
async function readBody(request: IncomingMessage): Promise<JSONValue | undefined> {
  const parts: Buffer[] = [];
  let size = 0;
  for await (const part of request) {
    size += part.length;
    if (size > MAX_BODY_BYTES) return undefined;
    parts.push(part);
  }
  try {
    // The parts are joined before decoding, because a character of several bytes may be split
    // between two of them.
    const body = JSON.parse(Buffer.concat(parts).toString());
    return typeof body === "object" && body !== null ? body : undefined;
  } catch {
    return undefined;
  }
}
