/** What a refused or failed answer of the gateway says to the assistant and the user. */
import { isRecord } from "../../is-record";
import type { TransportFailure } from "../verifier/transport";

const CODE_SHAPE = /^[A-Za-z0-9_.-]{2,48}$/;

/** The gateway turned the question away before any source was asked. */
const GATEWAY_REFUSALS = new Set(["client_update_required", "model", "matter", "rate_limited", "unavailable"]);

/** A refused token is no refusal: the user has to sign in again. */
export function gatewayRefusal(status: number, body: string): TransportFailure | undefined {
  const { code, error } = fieldsOf(body);
  if (status === 401 || typeof code !== "string" || !GATEWAY_REFUSALS.has(code)) return undefined;
  return { error: typeof error === "string" ? error : `Lookup refused (${status}).`, code: "blocked" };
}

/** The gateway's own sentence where it gives one, with the status and its reason code. */
export function gatewayFailureText(label: string, status: number, body: string): string {
  const { code: ownCode, error } = fieldsOf(body);
  const inner = isRecord(error) ? error : {};
  const isCode = (value: unknown): value is string => typeof value === "string" && CODE_SHAPE.test(value);
  const code = [ownCode, inner.code, error].find(isCode);
  const words = typeof error === "string" ? error : inner.message;
  const prose = typeof words === "string" && !isCode(words.trim()) ? words.trim() : "";
  const text = prose ? withStatus(prose, status) : `${label} failed (${status}).`;
  return code ? `${text} [code:${code}]` : text;
}

function withStatus(prose: string, status: number): string {
  return new RegExp(`\\b${status}\\b`).test(prose) ? prose : `${prose.replace(/[. ]+$/, "")} (${status}).`;
}

function fieldsOf(body: string): Record<string, unknown> {
  try {
    const value: unknown = JSON.parse(body);
    return isRecord(value) ? value : {};
  } catch {
    return {};
  }
}
