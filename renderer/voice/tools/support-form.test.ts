import { afterEach, expect, test, vi } from "vitest";
import { createSupportTools } from "./support-form";
import type { VoiceWorld } from "./world";

afterEach(() => vi.unstubAllGlobals());

test("nobody is told that a wish was passed on when it was not", async () => {
  vi.spyOn(console, "warn").mockReturnValue();
  vi.stubGlobal("api", { app: { getVersion: () => Promise.reject(new Error("closed")) } });
  const mutation = vi.fn().mockResolvedValueOnce(null).mockRejectedValueOnce(new Error("offline"));
  const { note_missing_feature: note } = createSupportTools({ server: { mutation } } as unknown as VoiceWorld);
  expect(await note({ feature: "Dark mode" }, {})).toMatchObject({ ok: true });
  expect(mutation.mock.lastCall?.[1]).toEqual({ description: "Dark mode", source: "voice" });
  expect(await note({ feature: "Dark mode" }, {})).toMatchObject({ ok: false });
});
