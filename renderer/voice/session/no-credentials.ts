/** Keeps credentials out of a conversation: the window holds a pass that lives for one connection, and nothing else. */
import { VoicePolicyError } from "./errors";

/**
 * Compared with names after normalizeKey, which drops hyphens and blanks but keeps underscores.
 * That is why both apikey and api_key stand here, while "Api-Key" needs no entry of its own. An
 * entry with a capital letter would never match.
 */
const FORBIDDEN_CREDENTIAL_KEYS = new Set([
  "apikey",
  "api_key",
  "deepgramapikey",
  "deepgram_api_key",
  "key",
  "secret",
  "apisecret",
  "api_secret",
  "authorization",
  "auth",
  "accesstoken",
  "access_token",
  "token",
  "credentials",
  "password",
]);
/**
 * Compared with names after normalize, which drops underscores too, so accesskeyid alone covers
 * accessKeyId, access_key_id and ACCESS-KEY-ID.
 */
const AWS_CREDENTIAL_KEYS = new Set([
  "accesskeyid",
  "secretaccesskey",
  "sessiontoken",
  "awsaccesskeyid",
  "awssecretaccesskey",
  "awssessiontoken",
  "awscredentials",
  "profile",
]);
const normalizeKey = (name: string): string => name.toLowerCase().replace(/[-\s]/g, "");
const normalize = (name: string): string => name.toLowerCase().replace(/[-_\s]/g, "");

const LOCAL_HOSTS = ["localhost", "127.0.0.1", "[::1]", "::1"];
/**
 * Matches anywhere in a parameter's name and in either case: authToken and X-Amz-Signature are
 * caught, and so is keyboard.
 */
const CREDENTIAL_QUERY_PARAM = /token|key|secret|auth|signature|credential|password|amz/i;
const RAW_API_KEY_SHAPE = /^[\da-f]{32,64}$/i;
const AWS_ACCESS_KEY_SHAPE = /^(?:AKIA|ASIA)[A-Z\d]{16}$/;

/** Looks at the names of the settings only, as a caller wrote them. */
export function assertSessionConfigPolicy(config: object): void {
  const names = Object.keys(config);
  const rawKey = names.find((name) => FORBIDDEN_CREDENTIAL_KEYS.has(normalizeKey(name)));
  if (rawKey !== undefined) {
    throw new VoicePolicyError(
      `createVoiceSession: "${rawKey}" is not an accepted option. Voice sessions accept only an async tokenProvider() that returns a short-lived, gateway-minted Deepgram token. Raw provider API keys must never reach the client.`,
    );
  }
  const cloudKey = names.find((name) => AWS_CREDENTIAL_KEYS.has(normalize(name)));
  if (cloudKey !== undefined) {
    throw new VoicePolicyError(
      `createVoiceSession: "${cloudKey}" is not an accepted option. The voice session never holds AWS credentials: it talks only to the product gateway, which calls the model with its own role. Pass a tokenProvider() for the gateway instead.`,
    );
  }
}

/**
 * Answers with the parsed address, so that a caller can go on with the very URL that was checked.
 * Each refusal is a VoicePolicyError, which asSessionError turns into an "auth" error that is not
 * retried.
 */
export function assertGatewayUrl(text: string): URL {
  if (!URL.canParse(text)) throw new VoicePolicyError(`gatewayUrl is not a valid URL: "${text}"`);
  const url = new URL(text);
  // The host must equal a local entry as a whole. A port makes no difference, since hostname
  // leaves it out, but a longer name that merely begins with localhost is refused.
  if (url.protocol !== "wss:" && !(url.protocol === "ws:" && LOCAL_HOSTS.includes(url.hostname))) {
    throw new VoicePolicyError("gatewayUrl must use wss: (ws: is allowed only for localhost).");
  }
  if (url.username || url.password) throw new VoicePolicyError("gatewayUrl must not carry credentials.");
  const credential = Array.from(url.searchParams.keys()).find((name) => CREDENTIAL_QUERY_PARAM.test(name));
  if (credential !== undefined) {
    // Quotes the parameter's name and leaves out its value, as the message may end up in front of
    // the user.
    throw new VoicePolicyError(
      `gatewayUrl carries "${credential}" in its query string. The token goes in the WebSocket subprotocol, never the URL, where it would be written to proxy and gateway logs.`,
    );
  }
  return url;
}

/**
 * Judges the token by its shape alone. Blanks around it are trimmed for the tests, and the
 * caller's string stays as it was.
 */
export function assertGatewayToken(token: string): void {
  if (RAW_API_KEY_SHAPE.test(token.trim())) {
    throw new VoicePolicyError(
      "tokenProvider() returned something shaped like a raw Deepgram API key. It must return a short-lived token from the gateway (Deepgram POST /auth/grant).",
    );
  }
  if (AWS_ACCESS_KEY_SHAPE.test(token.trim())) {
    throw new VoicePolicyError(
      "tokenProvider() returned an AWS access key id. It must return a short-lived token minted by the product for its gateway; AWS credentials never reach the client.",
    );
  }
}
