/*
 * Serves model calls, research, reading aloud and voice tickets over one HTTP server, and checks
 * the caller before each. A model call passes from findCaller through the billing's admission to a
 * scripted reply, the connected provider or the offline model, in that order of preference. The
 * script is shared state: /local/script fills it, and the other routes take from it or note in it.
 * What a model call uses gathers in one object that is booked when its response closes, so
 * admission has to come before any reply.
 */
import { isRecord } from "../../../shared/is-record";
import { type Exchange, HttpError, readBody, readJson, requireProgram, type Server, sendJson, serve } from "../http";
import { speechFrom } from "../texts/speech";
import type { VerifyToken } from "../web/tokens";
import type { Account, Billing, CallNames, Used } from "./billing";
import { readCall } from "./call";
import { answerOffline, type OfflineReply } from "./offline";
import { type Provider, REVIEW_UNAVAILABLE, relayToProvider } from "./provider";
import { createResearch } from "./research";
import type { SourceSettings } from "./research/sources/settings";
import { createScript } from "./scripted-replies";
import { speakText } from "./speak";
import { failCall, streamReply, tokensOf } from "./stream";
import { createVoice } from "./voice";
import { partnerFrom } from "./voice/services";

const CONTEXT_BUDGET_TOKENS = 200_000;
const OFFLINE_FAMILY = "0ff11e";
/**
 * 32 MiB, or 33,554,432 bytes. The limit is handed over for model calls alone, which carry whole
 * conversations.
 */
const MODEL_CALL_LIMIT_BYTES = 32 * 1024 * 1024;

/** The product's gateway: model calls in the Anthropic Messages format, and research. */
export function startGateway(options: {
  /**
   * Gives an identity for a valid token and a string for one that is turned down.
   */
  verifyToken: VerifyToken;
  /** Lets the backend ask for research, and ask a model, without a person's token. */
  serviceKey?: string;
  /**
   * Without a provider, calls that have no scripted reply go to the offline model.
   */
  provider?: Provider;
  /**
   * Without billing nobody is refused for the account's sake, and nothing is recorded.
   */
  billing?: Billing;
  sources?: SourceSettings;
  port?: number;
}): Promise<Server> {
  const script = createScript();
  const answerResearch = createResearch(options.sources);
  /** Whoever calls is signed in, or is the backend with its own key, which names for whom it calls. */
  const findCaller = async (exchange: Exchange): Promise<Pick<CallNames, "subject" | "userId"> | undefined> => {
    const token = header(exchange, "authorization")?.replace(/^Bearer /i, "") ?? "";
    // The check for an empty token keeps a call without an authorization header from matching a
    // service key that is itself empty.
    if (token !== "" && token === options.serviceKey) {
      // These two headers count only beside the service key. A signed-in person cannot name
      // another firm or person with them, because the other branch returns the subject alone.
      const [organizationId, userId] = [header(exchange, "x-tolvo-firm"), header(exchange, "x-tolvo-person")];
      return { ...(organizationId && { organizationId }), ...(userId && { userId }) };
    }
    const identity = await options.verifyToken(token);
    return typeof identity === "string" ? undefined : { subject: identity.subject };
  };

  const answerModelCall = async (exchange: Exchange) => {
    const { response } = exchange;
    const caller = await findCaller(exchange);
    if (!caller) return failCall(response, 401);
    const body = await readBody(exchange, MODEL_CALL_LIMIT_BYTES);
    const call = readCall(body);
    const role = header(exchange, "x-tolvo-role");
    const wantsReasoning = header(exchange, "x-tolvo-reasoning") === "1";
    const contextBudget = CONTEXT_BUDGET_TOKENS;
    // Three outcomes: a refusal ends the call below, an account is charged, and null or undefined
    // lets the call go on with nobody to charge.
    const admission = await options.billing?.admit({
      ...caller,
      ...named({
        matterId: header(exchange, "x-tolvo-matter"),
        chatId: header(exchange, "x-tolvo-thread"),
        role,
        effort: header(exchange, "x-tolvo-effort"),
      }),
    });
    if (admission && "refused" in admission) {
      return failCall(response, admission.isOverLimit ? 402 : 403, refusalOf(admission));
    }
    const used: Used = {};
    // Registered before any reply starts. Node emits "close" also when the client breaks off, so
    // tokens noted up to then are still booked. A call that used nothing leaves no entry.
    response.once("close", () => {
      const isUsed = Object.keys(used).length > 0;
      if (admission && isUsed) options.billing?.record(admission.account, used).catch(reportUnbilled);
    });

    // Taken before the provider is considered, so a scripted reply wins even when a real model is
    // connected.
    const scripted = script.take(role);
    if (!scripted && options.provider) {
      // "a,b" becomes ["a", "b"]; a missing header excludes nothing.
      const reviewExclude = header(exchange, "x-tolvo-review-exclude")?.split(",") ?? [];
      return relayToProvider({
        response,
        call,
        provider: options.provider,
        role,
        contextBudget,
        wantsReasoning,
        reviewExclude,
        used,
      });
    }
    // The offline model drafted whatever there is to review, and nobody else is here.
    if (!scripted && role) return failCall(response, 400, REVIEW_UNAVAILABLE);
    // Without a scripted reply only calls that name no role get here, so answerOffline sees plain
    // conversations.
    const { steps, reasoning }: OfflineReply = scripted ?? answerOffline(call);
    await streamReply(response, steps, {
      model: call.model,
      served: OFFLINE_FAMILY,
      contextBudget,
      inputTokens: tokensOf(body.length),
      used,
      ...(wantsReasoning && reasoning && { reasoning }),
    });
  };

  const research = async (exchange: Exchange, connector: string) => {
    const caller = await findCaller(exchange);
    if (!caller) throw new HttpError(401, "Your sign-in has run out. Sign in again.", "unauthenticated");
    // What the backend looks up it counts itself. A look-up names no matter, so the firm pays for it as a whole.
    const account = caller.subject ? await requireAccount(caller, "legal_research") : undefined;
    // A scripted answer, if one is queued for this connector, is handed along. The response must
    // be finished before the status is read below.
    await answerResearch(exchange, connector, script.takeAnswer(connector));
    const units = connector === "web-search" ? { web_search: 1 } : { legal_research: 1 };
    // Only a 200 is charged: a 404 or a 501 costs nothing. The booking is not awaited, so a slow
    // or failing one does not hold up the caller.
    if (account && exchange.response.statusCode === 200) options.billing?.record(account, units).catch(reportUnbilled);
  };

  const speak = async (exchange: Exchange) => {
    const caller = await findCaller(exchange);
    if (!caller) throw new HttpError(401, "Your sign-in has run out. Sign in again.", "unauthenticated");
    // Comes before the body is read, so that a refused account gets its 403 without any speech
    // being made.
    await requireAccount(caller, "voice");
    const body = await readJson(exchange);
    // A missing, non-text or blank value all end as an empty string and get the same 400.
    const text = isRecord(body) && typeof body.text === "string" ? body.text.trim() : "";
    if (!text) throw new HttpError(400, "There is nothing to read.", "bad_request");
    script.voice.note({ read: text });
    const { type, bytes } = await speakText(text);
    exchange.response.writeHead(200, { "content-type": type, "content-length": bytes.length }).end(bytes);
  };

  const voice = createVoice<Account | undefined>({
    script: script.voice,
    // The account comes from the ticket, and the partner reports its use through the callback.
    // Speech settings are read from the environment each time a partner is sought.
    findPartner: (purpose, account) =>
      partnerFrom(purpose, speechFrom(process.env), options.provider, (used) => {
        if (account && Object.keys(used).length > 0) options.billing?.record(account, used).catch(reportUnbilled);
      }),
  });
  const giveTicket = async (exchange: Exchange) => {
    const caller = await findCaller(exchange);
    if (!caller) throw new HttpError(401, "Your sign-in has run out. Sign in again.", "unauthenticated");
    // The account is settled here and travels with the ticket, so a refused one gets no ticket.
    sendJson(exchange, voice.ticketFor(await requireAccount(caller, "voice")));
  };

  /** Who pays; nobody, when no firm can be found. A disabled account is sent away. */
  const requireAccount = async (caller: CallNames, role: string) => {
    const admission = await options.billing?.admit({ ...caller, role });
    if (admission && "refused" in admission) throw new HttpError(403, admission.refused, "forbidden");
    return admission?.account;
  };

  const changeScript = async (exchange: Exchange) => {
    requireProgram(exchange);
    // DELETE empties the script and POST adds to it; other methods just read what the voice part
    // has received, with 0 as queued.
    if (exchange.request.method === "DELETE") script.clear();
    const queued = exchange.request.method === "POST" ? script.add(await readJson(exchange)) : 0;
    sendJson(exchange, { queued, voice: script.voice.received() });
  };

  return serve(
    "the gateway",
    (exchange) => {
      const { pathname } = exchange.url;
      if (pathname === "/local/script") return changeScript(exchange);
      if (exchange.request.method === "POST" && pathname === "/v1/messages") return answerModelCall(exchange);
      // Takes a single path segment of word characters and hyphens: "/v1/research/usc-section"
      // yields "usc-section", while "/v1/research/a/b" falls through to the 404.
      const connector = /^\/v1\/research\/([\w-]+)$/.exec(pathname)?.[1];
      if (exchange.request.method === "POST" && connector) return research(exchange, connector);
      if (exchange.request.method === "POST" && pathname === "/v1/voice/speak") return speak(exchange);
      if (exchange.request.method === "POST" && pathname === "/v1/voice/ticket") return giveTicket(exchange);
      // A known path with the wrong method ends here too, such as GET on /v1/messages.
      throw new HttpError(404, "The gateway has no such route.", "not_found");
    },
    options.port,
    voice.upgrade,
  );
}

/**
 * The error has the shape of the Messages format; the extra code appears only for an exceeded
 * limit, which goes out as 402 instead of 403.
 */
const refusalOf = ({ refused: message, isOverLimit }: { refused: string; isOverLimit: boolean }) => ({
  type: "error",
  ...(isOverLimit && { code: "deep_analysis_limit" }),
  error: { type: "permission_error", message },
});

/**
 * Bookings run beside or after the reply, when the caller can no longer be told, so a failure is
 * logged and not thrown.
 */
const reportUnbilled = (error: unknown) => console.error("[gateway] a call is missing in the books:", error);

/**
 * Drops the keys of headers that did not come, so that billing sees them as absent. An empty
 * string stays.
 */
const named = <Value extends object>(values: Value) =>
  Object.fromEntries(Object.entries(values).filter(([, value]) => value !== undefined)) as Partial<Value>;

/**
 * Node keeps header names in lower case, so the name must be passed that way.
 */
function header({ request }: Exchange, name: string): string | undefined {
  const value = request.headers[name];
  return Array.isArray(value) ? value[0] : value;
}
