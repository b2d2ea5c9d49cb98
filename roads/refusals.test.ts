/*
 * Makes the backend fail at chosen moments and checks what the window does with a setting, a
 * question and a press on Stop. `backend.isFailing` is the switch: it is turned on just before an
 * action and off before the next try. Text has to survive the failure in its field.
 */
import { expect, test } from "vitest";
import { openWindow, scriptModel } from "./application";
import { ask, composer, openMatter, thread } from "./matter";
import { controlBackend } from "./slow-network";

test("what the backend fails to take stays where it was written, and goes through later", async () => {
  const page = await openWindow("/matters");
  const backend = await controlBackend(page);
  await openMatter(page);
  await page.getByRole("button", { name: "Settings", exact: true }).last().click();
  const venue = page.getByRole("textbox", { name: /^Division/ });
  await venue.fill("Landlord and Tenant Branch");
  backend.isFailing = true;
  await venue.blur();
  await page.getByText("Couldn't save that change — try again.").waitFor();
  expect(await venue.inputValue()).toBe("Landlord and Tenant Branch");
  backend.isFailing = false;
  // The text is unchanged; leaving the field once more is enough to save it again.
  await venue.focus();
  await venue.blur();
  await page.getByText("Couldn't save that change — try again.").waitFor({ state: "detached" });

  await page.getByRole("button", { name: "Overview" }).click();
  const question = "Is the roof the landlord's?";
  backend.isFailing = true;
  await ask(page, question);
  await page.getByText("Your question was not sent.").waitFor();
  expect(await composer(page).inputValue()).toBe(question);
  backend.isFailing = false;
  await composer(page).press("Enter");
  // Exactly one: the failed try must not turn up beside the second.
  await expect.poll(async () => (await thread(page)).filter((text) => text.includes(question)).length).toBe(1);

  // Who presses Stop for an answer that another window writes has to know whether it stopped.
  const writer = await openWindow(new URL(page.url()).hash.slice(1));
  // The long wait keeps the answer unfinished, so Stop is still there to press in the other
  // window.
  await scriptModel({ steps: [{ text: "The boiler is the tenant's." }, { wait: 20_000 }] });
  await ask(writer, "And the boiler?");
  await page.getByText("The boiler is the tenant's.").waitFor();
  backend.isFailing = true;
  await page.getByRole("button", { name: "Stop" }).click();
  await page.getByText("Tolvo could not be stopped").waitFor();
  backend.isFailing = false;
});
