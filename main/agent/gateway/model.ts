/** The models that the assistant reaches through the gateway, with the user's own token. */
import type { ModelHandle } from "../model";
import { createAnthropicModel } from "./anthropic-model";
import { createProxyFetch, type ModelProxyOptions } from "./proxy";

const PROVIDER_PREFIX = "anthropic/";

export function createProxiedChatModel(modelId: string, options: ModelProxyOptions): ModelHandle {
  if (!modelId.startsWith(PROVIDER_PREFIX)) {
    throw new Error(
      `This build routes model calls through the server proxy, which supports Anthropic models only — got '${modelId}'. Select an Anthropic model.`,
    );
  }
  return createAnthropicModel({
    modelId: modelId.slice(PROVIDER_PREFIX.length).replaceAll(".", "-"),
    baseURL: options.baseURL.replace(/\/v1\/?$/, ""),
    // The client wants a key; the proxy step takes it out of every request.
    apiKey: "proxy",
    fetch: createProxyFetch(options),
  });
}

type ClientOptions = Required<Pick<ModelProxyOptions, "clientHeader" | "onClientUpdateRequired">>;

/** Makes `createGatewayModel`, the form that every caller uses: this client names itself the same way everywhere. */
export function gatewayModels(client: () => ClientOptions) {
  return (modelId: string, options: Omit<ModelProxyOptions, keyof ClientOptions>): ModelHandle =>
    createProxiedChatModel(modelId, { ...options, ...client() });
}
