/** Which addresses the desktop process may fetch or upload to when the window or the backend names them. */

export type GuardOptions = {
  /** Address of the backend deployment. */
  backend: string;
  bucketHost: string;
  bucketRegion: string;
  /** Exact origins of services on this machine; only development builds have any. */
  local?: { backend: string; storage: string };
};

export type AddressGuard = {
  /** Throws unless the address may be fetched. */
  assertAllowedUrl: (address: string) => void;
  /** Throws unless the address is a presigned upload into the documents bucket. */
  assertAllowedPutUrl: (address: string) => void;
};

/** Profile photos, which the window cannot load itself. A `#` stands for one digit. */
const AVATAR_HOSTS = {
  numbered: "lh#.googleusercontent.com",
  withSubdomains: ["workoscdn.com", "gravatar.com"],
};

const PUT_HEADERS = /^(?:content-type|content-md5|content-length|if-none-match|x-amz-)/i;

export function createAddressGuard({ backend, bucketHost, bucketRegion, local }: GuardOptions): AddressGuard {
  const backendHost = URL.canParse(backend) ? new URL(backend).host : "";
  const hosts = new Set([bucketHost, backendHost, backendHost.replace(/\.convex\.cloud$/, ".convex.site")]);
  hosts.delete("");

  return {
    assertAllowedUrl(address) {
      const url = parseAddress(address);
      if ([local?.backend, local?.storage].includes(url.origin)) return;
      requirePublicHttps(url);
      if (!hosts.has(url.host) && !isAvatar(url)) throw new Error(`Host not allowed: ${url.host}`);
    },
    assertAllowedPutUrl(address) {
      const url = parseAddress(address);
      if (url.origin !== local?.storage) {
        requirePublicHttps(url);
        if (!bucketHost || url.host !== bucketHost) throw new Error(`PUT host not allowed: ${url.host}`);
      }
      if (!isPresigned(url.searchParams, bucketRegion)) throw new Error("PUT URL is not an S3 presign");
    },
  };
}

/** Only these headers of a caller go with a presigned upload. */
export function filterPutHeaders(headers: Record<string, string> = {}): Record<string, string> {
  return Object.fromEntries(Object.entries(headers).filter(([name]) => PUT_HEADERS.test(name)));
}

/** Is the host this machine or a private network? */
export function isBlockedHost(host: string): boolean {
  const name = host.replace(/^\[|\]$/g, "").toLowerCase();
  if (name === "localhost") return true;
  if (/^\d{1,3}(?:\.\d{1,3}){3}$/.test(name)) return isPrivateIpv4(name.split(".").map(Number));
  if (!name.includes(":")) return false;
  const mapped = /^::ffff:([0-9a-f]{1,4}):([0-9a-f]{1,4})$/.exec(name);
  if (mapped) {
    const groups = [mapped[1], mapped[2]].map((group) => Number.parseInt(group ?? "", 16));
    return isPrivateIpv4(groups.flatMap((group) => [group >> 8, group & 255]));
  }
  return name === "::1" || name === "::" || /^(?:fe80|fc|fd)/.test(name);
}

function isPrivateIpv4([first = 0, second = 0]: number[]): boolean {
  return (
    [0, 10, 127].includes(first) ||
    (first === 169 && second === 254) ||
    (first === 192 && second === 168) ||
    (first === 172 && second >= 16 && second <= 31) ||
    (first === 100 && second >= 64 && second <= 127)
  );
}

function parseAddress(address: string): URL {
  const url = URL.canParse(address) ? new URL(address) : undefined;
  // No address of ours has a name and a password in it; they only make one host look like another.
  if (!url || url.username || url.password) throw new Error("Invalid URL");
  return url;
}

function requirePublicHttps({ protocol, hostname }: URL): void {
  if (protocol !== "https:") throw new Error("Only https URLs are allowed");
  if (isBlockedHost(hostname)) throw new Error("Blocked host");
}

function isAvatar({ host, pathname }: URL): boolean {
  if (host.replace(/\d/, "#") === AVATAR_HOSTS.numbered) return /^\/a-?\/[\w=-]+$/.test(pathname);
  return AVATAR_HOSTS.withSubdomains.some((name) => host === name || host.endsWith(`.${name}`));
}

function isPresigned(query: URLSearchParams, region: string): boolean {
  const [keyId = "", date = "", ...scope] = (query.get("X-Amz-Credential") ?? "").split("/");
  return (
    query.get("X-Amz-Algorithm") === "AWS4-HMAC-SHA256" &&
    /^[0-9a-f]{64}$/.test(query.get("X-Amz-Signature") ?? "") &&
    /^[A-Z0-9]{16,128}$/.test(keyId) &&
    /^\d{8}$/.test(date) &&
    scope.join("/") === `${region}/s3/aws4_request`
  );
}
