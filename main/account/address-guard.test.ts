/*
 * Checks which addresses the application may fetch from and upload to, and which headers an upload
 * may carry. Most tests use one guard made for a fixed backend and bucket, and `verdict` turns its
 * exceptions into text that tables can compare. The last test bundles the real endpoints module
 * twice, because whether services of this machine are accepted is decided when the application is
 * built.
 */
import { fileURLToPath } from "node:url";
import { build } from "vite";
import { expect, test } from "vitest";
import { type AddressGuard, createAddressGuard, filterPutHeaders, isBlockedHost } from "./address-guard";

const bucket = "https://firm-files.s3.eu-west-1.amazonaws.com";
const guard = createAddressGuard({
  backend: "https://quiet-owl-12.convex.cloud",
  bucketHost: new URL(bucket).host,
  bucketRegion: "eu-west-1",
});

/** The words of a refusal, or "allowed". */
const verdict = (check: (address: string) => void, address: string) => {
  try {
    check(address);
    return "allowed";
  } catch (error) {
    return (error as Error).message;
  }
};

test.each([
  [`${bucket}/a.pdf?x=1`, "allowed"],
  ["https://quiet-owl-12.convex.cloud/api/storage/1", "allowed"],
  ["https://quiet-owl-12.convex.site/file", "allowed"],
  ["https://lh3.googleusercontent.com/a/abc-123", "allowed"],
  ["https://lh3.googleusercontent.com/photo.jpg", "Host not allowed: lh3.googleusercontent.com"],
  ["https://www.gravatar.com/avatar/1", "allowed"],
  ["https://notgravatar.com/avatar/1", "Host not allowed: notgravatar.com"],
  [`${bucket}:8443/a.pdf`, "Host not allowed: firm-files.s3.eu-west-1.amazonaws.com:8443"],
  [`${bucket}.evil.example/a.pdf`, "Host not allowed: firm-files.s3.eu-west-1.amazonaws.com.evil.example"],
  ["http://localhost/a", "Only https URLs are allowed"],
  ["https://2130706433/a", "Blocked host"],
  ["not an address", "Invalid URL"],
])("fetching %s: %s", (address, expected) => expect(verdict(guard.assertAllowedUrl, address)).toBe(expected));

const signature = `X-Amz-Signature=${"0f".repeat(32)}`;
/**
 * The region is a field of the credential, so replacing it there is enough to make the presign
 * belong to another region.
 */
const credential = "X-Amz-Credential=AKIAEXAMPLEKEY000001%2F20270101%2Feu-west-1%2Fs3%2Faws4_request";
const presign = `?X-Amz-Algorithm=AWS4-HMAC-SHA256&${credential}&${signature}`;

// Each refused row spoils one thing in an address that is otherwise accepted: the signature, the
// region, the host or the scheme.
test.each([
  [`${bucket}/a.pdf${presign}`, "allowed"],
  [`${bucket}/a.pdf${presign.replace(signature, "")}`, "PUT URL is not an S3 presign"],
  [`${bucket}/a.pdf${presign.replace("eu-west-1", "us-east-1")}`, "PUT URL is not an S3 presign"],
  [
    `https://other.s3.eu-west-1.amazonaws.com/a.pdf${presign}`,
    "PUT host not allowed: other.s3.eu-west-1.amazonaws.com",
  ],
  [`http://firm-files.s3.eu-west-1.amazonaws.com/a.pdf${presign}`, "Only https URLs are allowed"],
])("uploading to %s: %s", (address, expected) => expect(verdict(guard.assertAllowedPutUrl, address)).toBe(expected));

test("private addresses are blocked in every spelling", () => {
  const blocked = ["localhost", "0.0.0.0", "10.0.0.1", "172.31.255.255", "100.64.0.1", "169.254.1.1", "192.168.0.1"];
  const blockedIpv6 = ["[::1]", "::", "[fd12::1]", "fe80::1", "::ffff:7f00:1"];
  // Filtering leaves the hosts that were judged wrongly, so a failure names them.
  expect([...blocked, ...blockedIpv6].filter((host) => !isBlockedHost(host))).toEqual([]);
  expect(["172.32.0.1", "100.128.0.1", "::ffff:808:808", "files.example", "fd.example"].filter(isBlockedHost)).toEqual(
    [],
  );
});

test("an upload carries only the headers its signature may cover", () => {
  const signed = { "Content-Type": "text/plain", "if-none-match": "*", "X-Amz-Meta-A": "1" };
  // Header names match in either case and keep the spelling they came with.
  expect(filterPutHeaders({ ...signed, authorization: "Bearer x", cookie: "a=b" })).toEqual(signed);
});

test("only a development build accepts the services of this machine", async () => {
  const local = { TOLVO_BACKEND_URL: "http://localhost:4001", TOLVO_STORAGE_URL: "http://localhost:4002" };
  // Set before the first build and left in place, so the packaged build below is tested with the
  // same variables present and has to ignore them.
  Object.assign(process.env, local);
  const development = await buildGuard("true");
  expect(verdict(development.guard.assertAllowedUrl, "http://localhost:4002/a.pdf")).toBe("allowed");
  expect(verdict(development.guard.assertAllowedUrl, "http://localhost:4003/a.pdf")).toBe(
    "Only https URLs are allowed",
  );
  // The region differs from the bucket's, which the fixed guard above refuses; local storage is
  // not held to it.
  const presigned = `http://localhost:4002/a.pdf${presign.replace("eu-west-1", "us-east-1")}`;
  expect(verdict(development.guard.assertAllowedPutUrl, presigned)).toBe("allowed");

  const packaged = await buildGuard("false");
  expect(verdict(packaged.guard.assertAllowedUrl, "http://localhost:4002/a.pdf")).toBe("Only https URLs are allowed");
  expect(verdict(packaged.guard.assertAllowedPutUrl, presigned)).toBe("Only https URLs are allowed");
  expect(verdict(packaged.guard.assertAllowedUrl, `${bucket}/a.pdf`)).toBe("allowed");
  // The variables must not even be read in a packaged build, so the bundler has to drop that
  // branch entirely.
  expect(packaged.code).not.toContain("process.env");
});

/** Bundles the real module as the application's build does, and loads it. */
async function buildGuard(isDevelopment: "true" | "false"): Promise<{ code: string; guard: AddressGuard }> {
  const services = {
    backend: "https://quiet-owl-12.convex.cloud",
    gateway: "https://gateway.example",
    web: "",
    storage: bucket,
  };
  const result = await build({
    configFile: false,
    logLevel: "error",
    define: {
      __DEVELOPMENT_BUILD__: isDevelopment,
      __BUILT_SERVICES__: isDevelopment === "true" ? "undefined" : JSON.stringify(services),
    },
    build: { ssr: fileURLToPath(new URL("./endpoints.ts", import.meta.url)), write: false, minify: false },
  });
  // Vite returns one result or a list of them, and flattening treats both alike.
  const [bundle] = [result].flat();
  const code = bundle && "output" in bundle ? bundle.output[0].code : "";
  // Importing from a data address loads the bundle without a file. The two builds differ in their
  // code and so in their address, which keeps them separate modules.
  return { code, guard: await import(`data:text/javascript,${encodeURIComponent(code)}`) };
}
