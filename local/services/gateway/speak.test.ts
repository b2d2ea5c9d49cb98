/*
 * Needs espeak-ng installed, since the empty settings are expected to leave speakText no service
 * to ask.
 */
import { expect, test } from "vitest";
import { speakText } from "./speak";

test("without a speech service this machine speaks for itself", async () => {
  const { type, bytes } = await speakText("The rent is due on Monday.", {});
  expect(type).toBe("audio/wav");
  expect(bytes.subarray(0, 4).toString()).toBe("RIFF");
  expect(bytes.length).toBeGreaterThan(20_000);
});
