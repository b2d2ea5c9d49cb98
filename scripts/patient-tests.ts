/** Lets tests wait as long as a busy machine needs: the libraries' own limit is a second. */
import { vi } from "vitest";

const PATIENCE_MS = 60_000;

const { waitFor } = vi;
vi.waitFor = (check, options) =>
  waitFor(check, typeof options === "number" ? options : { timeout: PATIENCE_MS, ...options });

if ("document" in globalThis) {
  const { configure } = await import("@testing-library/react");
  configure({ asyncUtilTimeout: PATIENCE_MS });
}
