import { expect, test } from "vitest";
import { addresses, openWindow, screenshot, takeAsked } from "./application";

test("the window opens and holds to its policy and its own page", async () => {
  const page = await openWindow();
  await screenshot(page, "first screen");
  await takeAsked();

  // Inside a task of the page: what the debugger evaluates itself is exempt from the policy.
  const { storage } = await addresses();
  const outcomes = await page.evaluate(async (allowedService) => {
    const inTask = <T>(run: () => T | Promise<T>) =>
      new Promise<string>((done) =>
        setTimeout(async () => {
          try {
            await run();
            done("allowed");
          } catch (error) {
            done((error as Error).name);
          }
        }),
      );
    const script = document.createElement("script");
    script.textContent = "globalThis.inlineRan = true";
    document.head.append(script);
    return {
      // biome-ignore lint/security/noGlobalEval: the policy has to refuse it
      compiled: await inTask(() => eval("1")),
      inline: "inlineRan" in globalThis ? "allowed" : "refused",
      elsewhere: await inTask(() => fetch("https://elsewhere.example/")),
      otherLocalPort: await inTask(() => fetch("http://localhost:9/")),
      service: await inTask(() => fetch(allowedService, { mode: "no-cors" })),
    };
  }, storage);
  expect(outcomes).toEqual({
    compiled: "EvalError",
    inline: "refused",
    elsewhere: "TypeError",
    otherLocalPort: "TypeError",
    service: "allowed",
  });

  // A page may not leave itself; safe links open outside instead, and never as a window of the application.
  const before = page.url();
  await page.evaluate(() => {
    location.href = "https://elsewhere.example/a";
    window.open("https://elsewhere.example/b");
    location.href = "mailto:clerk@court.example";
    location.href = "ftp://elsewhere.example/";
  });
  await expect.poll(takeAsked).toEqual([
    { kind: "openExternal", details: "https://elsewhere.example/a" },
    { kind: "openExternal", details: "https://elsewhere.example/b" },
    { kind: "openExternal", details: "mailto:clerk@court.example" },
  ]);
  expect(page.url()).toBe(before);
});
