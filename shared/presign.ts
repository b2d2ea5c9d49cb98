/**
 * Presigned addresses of the documents bucket: AWS Signature Version 4 in the query, payload unsigned.
 * The backend signs them, the local storage checks them, and a real bucket takes the very same ones.
 */
import { hex, sha256 } from "./sha256";

export type StorageKeys = { accessKeyId: string; secretAccessKey: string; region: string };

/** What the backend needs to reach the documents bucket. */
export type StorageAccess = { origin: string; keys: StorageKeys };

export type PresignRequest = {
  method: "GET" | "HEAD" | "PUT" | "POST" | "DELETE";
  /** Object key without a leading slash; slashes part its folders. */
  key: string;
  /** Further query values, such as `partNumber` and `uploadId`; an operation such as `uploads` has an empty value. */
  query?: Record<string, string>;
  /** Headers that the caller must send exactly so, such as `content-type`. */
  headers?: Record<string, string>;
  expiresInSeconds?: number;
  now?: number;
};

type PresignVerdict = "valid" | "expired" | "invalid";

const ALGORITHM = "AWS4-HMAC-SHA256";
const DEFAULT_EXPIRY_SECONDS = 3600;
const CLOCK_TOLERANCE_MS = 15 * 60_000;

export async function presign({ origin, keys }: StorageAccess, request: PresignRequest): Promise<string> {
  const headers = lowerCaseNames({ ...request.headers, host: new URL(origin).host });
  const date = amzDate(request.now ?? Date.now());
  const query: Record<string, string> = {
    ...request.query,
    "X-Amz-Algorithm": ALGORITHM,
    "X-Amz-Credential": `${keys.accessKeyId}/${scopeOf(date, keys)}`,
    "X-Amz-Date": date,
    "X-Amz-Expires": String(request.expiresInSeconds ?? DEFAULT_EXPIRY_SECONDS),
    "X-Amz-SignedHeaders": Object.keys(headers).sort().join(";"),
  };
  const path = `/${request.key.split("/").map(encode).join("/")}`;
  const signature = await sign(keys, date, canonicalRequest(request.method, path, query, headers));
  return `${new URL(origin).origin}${path}?${queryText(query)}&X-Amz-Signature=${signature}`;
}

/** Tests an address as the bucket would; `header` gives the value of a header of the request. */
export async function verifyPresigned(
  keys: StorageKeys,
  request: { method: string; url: URL; header: (name: string) => string | undefined; now: number },
): Promise<PresignVerdict> {
  const { "X-Amz-Signature": signature, ...query } = Object.fromEntries(request.url.searchParams);
  // If a name came twice, one value would be checked, and the other one used.
  if (request.url.searchParams.size !== Object.keys(query).length + 1) return "invalid";
  const date = query["X-Amz-Date"] ?? "";
  const signedAt = parseAmzDate(date);
  if (signedAt === undefined || query["X-Amz-Algorithm"] !== ALGORITHM) return "invalid";
  if (query["X-Amz-Credential"] !== `${keys.accessKeyId}/${scopeOf(date, keys)}`) return "invalid";

  const names = (query["X-Amz-SignedHeaders"] ?? "").split(";");
  if (!names.includes("host")) return "invalid";
  const headers = Object.fromEntries(names.map((name) => [name, request.header(name) ?? ""]));
  const expected = await sign(keys, date, canonicalRequest(request.method, request.url.pathname, query, headers));
  if (!equalInConstantTime(signature ?? "", expected)) return "invalid";

  if (signedAt - request.now > CLOCK_TOLERANCE_MS) return "invalid";
  return request.now > signedAt + Number(query["X-Amz-Expires"]) * 1000 ? "expired" : "valid";
}

function canonicalRequest(
  method: string,
  path: string,
  query: Record<string, string>,
  headers: Record<string, string>,
): string {
  const names = Object.keys(headers).sort();
  const lines = names.map((name) => `${name}:${headers[name]?.trim().replace(/ +/g, " ")}\n`).join("");
  return [method, path, queryText(query), lines, names.join(";"), "UNSIGNED-PAYLOAD"].join("\n");
}

async function sign(keys: StorageKeys, date: string, canonical: string): Promise<string> {
  const scope = scopeOf(date, keys);
  const text = [ALGORITHM, date, scope, await sha256(canonical)].join("\n");
  return hex(await hmac(await scopeKey(keys.secretAccessKey, scope), text));
}

type SigningKey = Awaited<ReturnType<typeof toKey>>;

/** The key last used: it holds for a day, and making it takes four times the work of signing. */
let known: { secret: string; scope: string; key: Promise<SigningKey> } | undefined;

function scopeKey(secret: string, scope: string): Promise<SigningKey> {
  if (known?.secret !== secret || known.scope !== scope) known = { secret, scope, key: deriveKey(secret, scope) };
  return known.key;
}

async function deriveKey(secret: string, scope: string): Promise<SigningKey> {
  let key = await toKey(new TextEncoder().encode(`AWS4${secret}`));
  for (const part of scope.split("/")) key = await toKey(await hmac(key, part));
  return key;
}

const toKey = (bytes: ArrayBuffer | Uint8Array<ArrayBuffer>) =>
  crypto.subtle.importKey("raw", bytes, { name: "HMAC", hash: "SHA-256" }, false, ["sign"]);

const hmac = (key: SigningKey, text: string) => crypto.subtle.sign("HMAC", key, new TextEncoder().encode(text));

function scopeOf(date: string, keys: StorageKeys): string {
  return `${date.slice(0, 8)}/${keys.region}/s3/aws4_request`;
}

function queryText(query: Record<string, string>): string {
  return Object.keys(query)
    .sort()
    .map((name) => `${encode(name)}=${encode(query[name] ?? "")}`)
    .join("&");
}

/** `encodeURIComponent` leaves five characters that the signature wants escaped. */
function encode(text: string): string {
  return encodeURIComponent(text).replace(/[!'()*]/g, (c) => `%${c.charCodeAt(0).toString(16).toUpperCase()}`);
}

function amzDate(time: number): string {
  return new Date(time).toISOString().replace(/[-:]|\.\d{3}/g, "");
}

function parseAmzDate(date: string): number | undefined {
  const iso = date.replace(/^(\d{4})(\d\d)(\d\d)T(\d\d)(\d\d)(\d\d)Z$/, "$1-$2-$3T$4:$5:$6Z");
  const time = Date.parse(iso);
  return iso === date || Number.isNaN(time) ? undefined : time;
}

function lowerCaseNames(headers: Record<string, string>): Record<string, string> {
  return Object.fromEntries(Object.entries(headers).map(([name, value]) => [name.toLowerCase(), value]));
}

function equalInConstantTime(a: string, b: string): boolean {
  let difference = a.length ^ b.length;
  for (let i = 0; i < b.length; i++) difference |= a.charCodeAt(i) ^ b.charCodeAt(i);
  return difference === 0;
}
