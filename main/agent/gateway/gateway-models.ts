/** The models that the assistant reaches through the gateway, with the user's own token. */
import type { RawMessageStreamEvent } from "@anthropic-ai/sdk/resources/messages";
import { ModelCallError, type ModelHandle } from "../model";
import { toWireRequest } from "./anthropic-wire";
import { dataOfFrame, SseFrameSplitter } from "./event-frames";
import { isPing, tellPing } from "./pings";
import { createReplyReader } from "./reply-reader";
import { type ModelProxyOptions, quietly, requestReply } from "./request";

const PROVIDER_PREFIX = "anthropic/";

export function createProxiedChatModel(id: string, options: ModelProxyOptions): ModelHandle {
  if (!id.startsWith(PROVIDER_PREFIX)) {
    throw new Error(
      `This build routes model calls through the server proxy, which supports Anthropic models only — got '${id}'. Select an Anthropic model.`,
    );
  }
  const modelId = id.slice(PROVIDER_PREFIX.length).replaceAll(".", "-");
  return {
    provider: "anthropic",
    modelId,
    async *stream(request) {
      const { headers, abortSignal: signal } = request;
      const response = await requestReply(options, { body: toWireRequest(modelId, request), headers, signal });
      const frames = new SseFrameSplitter();
      const decoder = new TextDecoder();
      const reply = createReplyReader(request.messages);
      try {
        for await (const chunk of response.body ?? []) {
          for (const frame of frames.push(decoder.decode(chunk, { stream: true }))) {
            if (isPing(frame)) quietly(() => tellPing(frame, options));
            else if (!reply.isComplete()) {
              const part = reply.read(readEvent(frame));
              if (part) yield part;
            }
          }
        }
      } catch (error) {
        // A connection that breaks after the last event takes nothing from the reply.
        if (!reply.isComplete()) throw error;
      }
      return reply.finish();
    },
  };
}

type ErrorEvent = { type: "error"; error?: { type?: string; message?: string } };

function readEvent(frame: string): RawMessageStreamEvent | undefined {
  let event: RawMessageStreamEvent | ErrorEvent | undefined;
  try {
    event = dataOfFrame(frame) as typeof event;
  } catch (cause) {
    throw new ModelCallError("The model's reply came in garbled.", { isRetryable: true, cause });
  }
  if (event?.type === "error") throw errorInStream(event);
  return event;
}

function errorInStream(event: ErrorEvent): ModelCallError {
  const { type = "", message } = event.error ?? {};
  return new ModelCallError(message || "The model service failed in the middle of its reply.", {
    type,
    responseBody: JSON.stringify(event),
    // What would be refused again is refused before a stream begins, or says so by its type.
    isRetryable: true,
  });
}

type ClientOptions = Required<Pick<ModelProxyOptions, "clientHeader" | "onClientUpdateRequired">>;

/** Makes `createGatewayModel`, the form that every caller uses: this client names itself the same way everywhere. */
export function gatewayModels(client: () => ClientOptions) {
  return (id: string, options: Omit<ModelProxyOptions, keyof ClientOptions>): ModelHandle =>
    createProxiedChatModel(id, { ...options, ...client() });
}
