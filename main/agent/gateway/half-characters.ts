/** Takes half emoji, left where a text was cut, out of the requests to the provider. */

const HALF_CHARACTER = /\p{Surrogate}/gu;

/**
 * A text that was cut in the middle of an emoji ends in half a character. The provider refuses a request that holds
 * one, and with it the whole conversation, now and at every later try.
 */
export const toJson = (body: unknown): string =>
  JSON.stringify(body, (_key, value) => (typeof value === "string" ? value.replace(HALF_CHARACTER, "\ufffd") : value));
