/** What the gateway reads of a call to the model, and when it refuses one: without a model or messages. */
import { isRecord } from "../../../shared/is-record";
import { HttpError, parseJson } from "../http";

/** As much of a request in the Anthropic Messages format as is read here; the rest is passed on as it came. */
export type ModelCall = {
  model: string;
  system?: Content;
  messages: { role: string; content: Content }[];
  tools?: { name?: string }[];
};

export type Content = string | Block[];

export type Block = {
  type: string;
  text?: string;
  id?: string;
  name?: string;
  input?: unknown;
  tool_use_id?: string;
  content?: Content;
  is_error?: boolean;
};

export function readCall(body: Buffer): ModelCall {
  const call = parseJson(body);
  const isCall = isRecord(call) && typeof call.model === "string" && Array.isArray(call.messages);
  if (!isCall) throw new HttpError(400, "A model call needs a model and messages.", "bad_request");
  return call as ModelCall;
}
