import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { ConvexHttpClient } from "convex/browser";
import { afterAll, beforeAll, expect, test } from "vitest";
import { api } from "../../../backend/_generated/api";
import { type LocalServices, startServices } from "../index";

let services: LocalServices;
beforeAll(async () => {
  console.time("start");
  services = await startServices({ data: mkdtempSync(join(tmpdir(), "tolvo-seed-")) });
  console.timeEnd("start");
});
afterAll(() => services.stop());

test("x", async () => {
  expect(1).toBe(1);
});
