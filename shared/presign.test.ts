import { expect, test } from "vitest";
import { presign, verifyPresigned } from "./presign";

const access = {
  origin: "https://examplebucket.s3.amazonaws.com",
  keys: {
    accessKeyId: "AKIAIOSFODNN7EXAMPLE",
    secretAccessKey: "wJalrXUtnFEMI/K7MDENG/bPxRfiCYEXAMPLEKEY",
    region: "us-east-1",
  },
};
const signedAt = Date.UTC(2013, 4, 24);

test("signs as a real bucket does: the example of its own documentation", async () => {
  const address = await presign(access, { method: "GET", key: "test.txt", expiresInSeconds: 86400, now: signedAt });
  expect(new URL(address).searchParams.get("X-Amz-Signature")).toBe(
    "aeeed9bbccd4d02ee5c0109b86d86835f995330da4c265957d157751f604d404",
  );
});

test("holds for one method, address, type and hour", async () => {
  const address = await presign(access, {
    method: "PUT",
    key: "firm 1/Müller & Söhne (2).pdf",
    headers: { "Content-Type": "application/pdf" },
    now: signedAt,
  });
  const verdict = (over: { method?: string; from?: string; to?: string; type?: string; after?: number }) =>
    verifyPresigned(access.keys, {
      method: over.method ?? "PUT",
      url: new URL(address.replace(over.from ?? "", over.to ?? "")),
      header: (name) => ({ host: new URL(address).host, "content-type": over.type ?? "application/pdf" })[name],
      now: signedAt + (over.after ?? 1000),
    });
  expect(await verdict({})).toBe("valid");
  expect(await verdict({ after: 3_600_001 })).toBe("expired");
  expect(await verdict({ after: -3_600_000 })).toBe("invalid");
  expect(await verdict({ method: "GET" })).toBe("invalid");
  expect(await verdict({ from: "firm%201", to: "firm%202" })).toBe("invalid");
  expect(await verdict({ from: "Expires=3600", to: "Expires=9999" })).toBe("invalid");
  expect(await verdict({ type: "text/html" })).toBe("invalid");
});
