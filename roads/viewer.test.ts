import { expect, test } from "vitest";
import { expectAccessible } from "./accessible";
import { screenshot, scriptModel } from "./application";
import { ask, openMatter } from "./matter";

const ANSWER = `The lease wants paper. [Retail Lease Agreement.pdf p. 2: "Electronic mail is not notice."]

It allows fires. [Retail Lease Agreement.pdf p. 1: "The tenant may set fire to the premises."]

The amendment agrees. [First Amendment to Lease.docx: "with a copy to its counsel"]`;

test("a citation leads to its words, and one whose words are invented says so", async () => {
  const page = await openMatter();
  await scriptModel({ steps: [{ text: ANSWER }] });
  await ask(page, "Does e-mail count as notice?");
  const source = (number: number, place = 0) =>
    page.getByRole("button", { name: `Source ${number}`, exact: true }).nth(place);
  const viewer = page.getByRole("region", { name: "Document viewer" });

  await source(1).click();
  await viewer.getByText("The quoted words are on page 4, not on page 2.").waitFor();
  // The mark, the picture of the page and the words that can be selected lie on each other.
  const mark = await viewer.locator(".tl-pdf-mark").first().boundingBox();
  const words = await viewer.getByText("Electronic mail is not notice").boundingBox();
  expect(Math.abs((mark?.y ?? 0) - (words?.y ?? 0))).toBeLessThan(8);
  await screenshot(page, "viewer quoted words");
  await expectAccessible(page);

  await source(1, 1).click();
  await viewer.getByText("The quoted words are not in this document.").waitFor();
  expect(await viewer.locator(".tl-pdf-mark").count()).toBe(0);

  await source(2).click();
  await viewer.getByRole("heading", { name: "First Amendment to Lease.docx" }).waitFor();
  await page.keyboard.press("Escape");
  await viewer.waitFor({ state: "detached" });
});
