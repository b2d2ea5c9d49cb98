import axe, { type AxeResults } from "axe-core";
import type { Page } from "playwright-core";
import { expect } from "vitest";

/** Holds what the window shows now against the rules for people who work by keyboard or with a screen reader. */
export async function expectAccessible(page: Page, place = page.url(), part = "html"): Promise<void> {
  // Half-way through its fade a dialog has no contrast yet.
  await page.emulateMedia({ reducedMotion: "reduce" });
  await page.evaluate(async () => {
    const ending = document
      .getAnimations()
      // What follows a scroll bar never ends.
      .filter((each) => each.timeline === document.timeline && each.effect?.getComputedTiming().iterations === 1);
    await Promise.allSettled(ending.map((animation) => animation.finished));
  });
  if (!(await page.evaluate(() => "axe" in globalThis))) await page.evaluate(axe.source);
  const { violations } = await page.evaluate(
    (selector) => (globalThis as unknown as { axe: { run: (part: string) => Promise<AxeResults> } }).axe.run(selector),
    part,
  );
  await page.emulateMedia({ reducedMotion: null });
  const found = violations.flatMap(({ id, help, nodes }) => nodes.map(({ html }) => `${id}: ${help}\n  ${html}`));
  expect(found, place).toEqual([]);
}
