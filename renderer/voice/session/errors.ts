/** Every failure of a conversation, as one kind of error with a code. Its message may be shown to the user. */
import { messageOf } from "../../../shared/reports";

export type VoiceErrorCode =
  "auth" | "entitlement" | "capacity" | "network" | "protocol" | "mic-permission" | "mic-device";

export class VoiceSessionError extends Error {
  override readonly name = "VoiceSessionError";
  readonly code: VoiceErrorCode;
  /** Whether trying again may help. */
  readonly retryable: boolean;

  constructor(code: VoiceErrorCode, message: string, options: { retryable?: boolean; cause?: unknown } = {}) {
    super(message, { cause: options.cause });
    this.code = code;
    this.retryable = options.retryable ?? false;
  }
}

/** A credential, setting or address that has no place in the window. */
export class VoicePolicyError extends Error {
  override readonly name = "VoicePolicyError";
}

/** How the gateway ends a connection that it refuses. */
const GATEWAY_CLOSE_CODES = { auth: 4001, entitlement: 4003, capacity: 4029 } as const;
const POLICY_VIOLATION = 1008;

/** Nothing for a close that says nothing about the account. */
export function closeError({ code, reason }: { code: number; reason: string }): VoiceSessionError | undefined {
  switch (code) {
    case GATEWAY_CLOSE_CODES.auth:
    case POLICY_VIOLATION:
      return new VoiceSessionError("auth", reason || "the gateway refused the token");
    case GATEWAY_CLOSE_CODES.entitlement:
      return new VoiceSessionError("entitlement", reason || "voice is not enabled for this account");
    case GATEWAY_CLOSE_CODES.capacity:
      return new VoiceSessionError("capacity", reason || "too many voice sessions are open");
    default:
      return undefined;
  }
}

export function micError(failure: unknown): VoiceSessionError {
  if (isSessionError(failure)) return failure;
  const isRefused = ["NotAllowedError", "SecurityError"].includes(nameOf(failure) ?? "");
  // A chosen microphone that is not there any more is refused without a word.
  const message = messageOf(failure) || "The microphone could not be opened.";
  return new VoiceSessionError(isRefused ? "mic-permission" : "mic-device", message, { cause: failure });
}

export function asSessionError(failure: unknown): VoiceSessionError {
  if (isSessionError(failure)) return failure;
  const isRefusal = isPolicyError(failure);
  return new VoiceSessionError(isRefusal ? "auth" : "network", messageOf(failure), {
    retryable: !isRefusal,
    cause: failure,
  });
}

export const isPolicyError = (failure: unknown): failure is VoicePolicyError => nameOf(failure) === "VoicePolicyError";
const isSessionError = (failure: unknown): failure is VoiceSessionError => nameOf(failure) === "VoiceSessionError";

const nameOf = (failure: unknown): string | undefined => (failure instanceof Error ? failure.name : undefined);
