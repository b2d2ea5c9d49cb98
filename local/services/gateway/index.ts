import type { MessageCreateParams } from "@anthropic-ai/sdk/resources/messages";
import {
  type Exchange,
  HttpError,
  isRecord,
  parseJson,
  readBody,
  readJson,
  requireProgram,
  type Server,
  sendJson,
  serve,
} from "../http";
import type { Identity, VerifyToken } from "../web/tokens";
import { answerOffline } from "./offline";
import { type Provider, relayToProvider } from "./provider";
import { createScript } from "./script";
import { failCall, streamReply, tokensOf } from "./stream";

const CONTEXT_BUDGET_TOKENS = 200_000;
const MODEL_CALL_LIMIT_BYTES = 32 * 1024 * 1024;

/** The product's gateway: model calls in the Anthropic Messages format, and research. */
export function startGateway(options: {
  verifyToken: VerifyToken;
  provider?: Provider;
  port?: number;
}): Promise<Server> {
  const script = createScript();

  const answerModelCall = async (exchange: Exchange) => {
    const { request, response } = exchange;
    if (typeof (await identityOf(exchange, options.verifyToken)) === "string") return failCall(response, 401);
    const body = await readBody(exchange, MODEL_CALL_LIMIT_BYTES);
    const call = checkCall(body);
    const role = header(exchange, "x-tolvo-role");
    const wantsReasoning = header(exchange, "x-tolvo-reasoning") === "1";
    const contextBudget = CONTEXT_BUDGET_TOKENS;

    const reply = script.take(role);
    if (!reply && options.provider) {
      return relayToProvider({ request, response, call, provider: options.provider, contextBudget, wantsReasoning });
    }
    await streamReply(response, reply?.steps ?? answerOffline(call), {
      model: call.model,
      served: "0ff11e",
      contextBudget,
      inputTokens: tokensOf(body.length),
      ...(wantsReasoning && { reasoning: "Looking at what was asked and what the matter holds." }),
    });
  };

  const changeScript = async (exchange: Exchange) => {
    requireProgram(exchange);
    if (exchange.request.method === "DELETE") script.clear();
    sendJson(exchange, { queued: exchange.request.method === "POST" ? script.add(await readJson(exchange)) : 0 });
  };

  return serve(
    "the gateway",
    (exchange) => {
      const { pathname } = exchange.url;
      if (pathname === "/local/script") return changeScript(exchange);
      if (exchange.request.method === "POST" && pathname === "/v1/messages") return answerModelCall(exchange);
      throw new HttpError(404, "The gateway has no such route.", "not_found");
    },
    options.port,
  );
}

async function identityOf(exchange: Exchange, verify: VerifyToken): Promise<Identity | "expired" | "invalid"> {
  return verify(header(exchange, "authorization")?.replace(/^Bearer /i, "") ?? "");
}

function checkCall(body: Buffer): MessageCreateParams {
  const call = parseJson(body);
  if (!isRecord(call) || typeof call.model !== "string" || !Array.isArray(call.messages)) {
    throw new HttpError(400, "A model call needs a model and messages.", "bad_request");
  }
  return call as unknown as MessageCreateParams;
}

function header({ request }: Exchange, name: string): string | undefined {
  const value = request.headers[name];
  return Array.isArray(value) ? value[0] : value;
}
