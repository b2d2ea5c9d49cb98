/** Says what went wrong with an update in few words, without a path or an address that would name anybody. */
import { isRecord } from "../../shared/is-record";
import { messageOf } from "../../shared/reports";
import { shorten } from "../../shared/text/cut-text";

export type ErrorDescription = { reason: string; message: string };
export type CheckFailure = "offline" | "feed-hiccup" | "broken";

const MAX_MESSAGE = 300;
const MAX_FIELD = 90;
/**
 * For these two codes the code alone doesn't settle the case, so the message text is read as well.
 */
const RELEASE_LOOKUP_CODES = new Set(["ERR_UPDATER_INVALID_RELEASE_FEED", "ERR_UPDATER_LATEST_VERSION_NOT_FOUND"]);
/**
 * Unanchored, so a network code counts wherever it stands in the message, also deep inside a
 * wrapped error.
 */
const TRANSIENT_NET =
  /ERR_NETWORK_IO_SUSPENDED|ERR_INTERNET_DISCONNECTED|ERR_NETWORK_CHANGED|ERR_CONNECTION_RESET|ERR_CONNECTION_CLOSED|ERR_CONNECTION_ABORTED|ERR_CONNECTION_TIMED_OUT|ERR_TIMED_OUT|ERR_NAME_NOT_RESOLVED|ETIMEDOUT|ECONNRESET|ENOTFOUND/;
const REFUSED = "is not signed by the application owner";

export const isTransient = (error: unknown): boolean => TRANSIENT_NET.test(messageOf(error));

/** Whether a failed check tells of the user's network, of a passing trouble at the feed, or of a fault. */
export function classifyCheckFailure(error: unknown): CheckFailure {
  // Comes first because a wrapped message can name a network code while the error itself carries a
  // lookup code. ENOTFOUND in the text makes it "offline", whatever the code says.
  if (isTransient(error)) return "offline";
  const code = errorCode(error) ?? "";
  // HTTP_ERROR_503 and HTTP_ERROR_429 are passing trouble. HTTP_ERROR_404 matches neither this nor
  // the lookup codes, so the next line calls it "broken".
  if (/^HTTP_ERROR_(?:5\d\d|429)$/.test(code)) return "feed-hiccup";
  if (!RELEASE_LOOKUP_CODES.has(code)) return "broken";
  return /HttpError: 404\b/.test(messageOf(error)) ? "broken" : "feed-hiccup";
}

/** The reason under which an error is reported, and a short text that may leave the machine. */
export function describeUpdaterError(error: unknown): ErrorDescription {
  // An error without a usable code goes by its name, so a plain TypeError is reported as
  // "TypeError"; a thrown string becomes "unknown".
  const reason = errorCode(error) ?? (error instanceof Error && error.name ? error.name : "unknown");
  try {
    // The order matters: a signature check that could not run replaces the error's own code, a
    // failed release lookup gets its own wording, and only then is the text tried as a refusal.
    // What fits none of these is scrubbed as it stands.
    const uncheckable = describeSignatureCheckFailure(messageOf(error));
    if (uncheckable) return { reason: "SIGNATURE_CHECK_UNAVAILABLE", message: uncheckable };
    if (RELEASE_LOOKUP_CODES.has(reason)) return { reason, message: describeReleaseLookupFailure(messageOf(error)) };
    return { reason, message: describeSignatureRefusal(messageOf(error)) ?? scrubUpdaterMessage(error) };
  } catch {
    return { reason, message: "<unreportable>" }; // a value that has no text
  }
}

/**
 * Whitespace is collapsed first, and the cut comes last so that it counts the cleaned text. "GET
 * feed.yml?sig=abc failed" becomes "GET feed.yml failed".
 */
export function scrubUpdaterMessage(error: unknown, limit = MAX_MESSAGE): string {
  return messageOf(error)
    .replace(/\s+/g, " ")
    .replace(/[A-Za-z]:\\[^\s"']*/g, "<path>")
    .replace(/\\{2,}[^\s"']+/g, "<path>")
    .replace(/\\+(?:Users|Documents)\\+[^\s"']*/gi, "<path>")
    .replace(/\/(?:Users|home|Applications)\/[^\s"']*/g, "<path>")
    .replace(/\?[^\s"']*/g, "") // signed addresses carry their secrets there
    .trim()
    .slice(0, limit);
}

function errorCode(error: unknown): string | undefined {
  const code = typeof error === "object" && error !== null && "code" in error ? error.code : undefined;
  // Accepts 3 to 64 characters of capitals, digits and underscores, beginning with a letter.
  // Numeric codes and free text count as no code, so they never become a reason.
  return typeof code === "string" && /^[A-Z][A-Z\d_]{2,63}$/.test(code) ? code : undefined;
}

/** Reads back what the verifier answered, which the updater has wrapped into one long text. */
function describeSignatureRefusal(message: string): string | undefined {
  // The s flag is needed because the raw info is JSON spread over several lines. It takes the
  // whole rest of the message, so the report can be parsed only if the JSON runs to the very end.
  const match = /New version (\S+) is not signed by the application owner: publisherNames: (.*?), raw info: (.*)/s.exec(
    message,
  );
  if (!match) return undefined;
  const [, version = "", names = "", report = ""] = match;
  const { status, signer, thumbprint } = describeReport(report);
  const expected = `expected=${expectedPublishers(names)}`;
  // The parts can add up to more than the limit. The thumbprint stands last so that it is the
  // first to be cut.
  return [`update ${clamp(version, 24)} refused: not signed by the application owner`, ...status, ...signer, expected]
    .concat(thumbprint)
    .join(" ")
    .slice(0, MAX_MESSAGE);
}

function describeReport(text: string): Record<"status" | "signer" | "thumbprint", string[]> {
  // If the report can't be parsed the lists stay empty, and the message still tells the version
  // and the expected publisher.
  const found: ReturnType<typeof describeReport> = { status: [], signer: [], thumbprint: [] };
  const report = parseRecord(text);
  if (!report) return found;
  const { Status, StatusMessage, SignerCertificate: certificate } = report;
  if (typeof Status === "number" || typeof Status === "string")
    found.status.push(`status=${clamp(String(Status), 24)}`);
  if (typeof StatusMessage === "string") found.status.push(`statusMessage=${clamp(StatusMessage, 120)}`);
  // Tells a file without a certificate from a report that could not be read, which names no signer
  // at all.
  if (!isRecord(certificate)) return { ...found, signer: ["signer=none"] };
  const { Subject, Thumbprint } = certificate;
  if (typeof Subject === "string") found.signer.push(`signer=${commonName(Subject) ?? clamp(Subject)}`);
  if (typeof Thumbprint === "string" && /^[\da-f]{8,64}$/i.test(Thumbprint)) {
    found.thumbprint.push(`thumbprint=${Thumbprint.slice(0, 8)}`);
  }
  return found;
}

/** The updater's own check could not run its command; its text ends with what the command printed. */
function describeSignatureCheckFailure(message: string): string | undefined {
  // A refusal may quote the command too, but there the check did run, so it is left to
  // describeSignatureRefusal.
  if (!message.includes("Get-AuthenticodeSignature") || message.includes(REFUSED)) return undefined;
  // The large limit keeps the end of the text, where the command's output stands; the default of
  // 300 would cut it off. The scrubbing also joins all lines into one, which this pattern needs.
  const [, tail = ""] = /.*ConvertTo-Json -Compress"?(.*)$/.exec(scrubUpdaterMessage(message, 100_000)) ?? [];
  const printed = tail.replace(/^[\s.:;-]+/, "").trim();
  const head = "signature check could not run on this PC (PowerShell Get-AuthenticodeSignature failed)";
  // The last 180 characters are kept. With 86 for the head and 2 for the separator that makes 268,
  // so the outer cut doesn't touch them.
  return `${head}: ${printed ? printed.slice(-180) : "no stderr — the process itself failed to start"}`.slice(
    0,
    MAX_MESSAGE,
  );
}

function describeReleaseLookupFailure(message: string): string {
  // Without the phrase the whole message is the cause. With it, "… exists: HttpError: 404, XML:
  // <feed>" comes out as "release lookup failed: HttpError: 404".
  const cause = message.split("please ensure a production release exists:").at(-1) ?? message;
  return scrubUpdaterMessage(`release lookup failed: ${cause.replace(/(?:\s*,)?\s*XML:[\s\S]*$/, "").trim()}`);
}

function commonName(dn: string): string | undefined {
  const name = /(?:^|,)\s*CN=([^,]*)/.exec(dn)?.[1];
  return name === undefined ? undefined : clamp(name);
}

function expectedPublishers(names: string): string {
  // An empty name becomes an empty list and drops out. "CN=Acme, O=Acme | Other" gives
  // "Acme|Other".
  const known = names.split("|").flatMap((name) => (commonName(name) ?? clamp(name, 40)) || []);
  return clamp(known.join("|") || names, 60);
}

function clamp(value: string, limit = MAX_FIELD): string {
  const text = value.replace(/\s+/g, " ").trim();
  return shorten(text, limit - 1);
}

/**
 * Text that is no JSON and JSON that is no record both give undefined, so callers need no try of
 * their own.
 */
function parseRecord(text: string): Record<string, unknown> | undefined {
  try {
    const value: unknown = JSON.parse(text);
    return isRecord(value) ? value : undefined;
  } catch {
    return undefined;
  }
}
