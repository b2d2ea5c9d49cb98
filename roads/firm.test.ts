/*
 * Keeps two windows open side by side, an owner's and a colleague's, and checks that what one does
 * reaches the other. The owner's change of role opens the administration to the colleague, whose
 * playbook text then appears in the owner's field. The colleague's question shows up in the
 * owner's usage, and afterwards the role is taken back. The end tries a proposed playbook
 * position, first with words from one client's deal and then with general ones.
 */
import { expect, test } from "vitest";
import { expectAccessible } from "./accessible";
import { openWindow, scriptModel } from "./application";
import { joinAs } from "./colleague";
import { ask, goTo, openMatter } from "./matter";

test("an owner makes a colleague admin, who runs the firm at once, and reads what the firm has used", async () => {
  // The refusal has to be seen first, or the later access would prove nothing.
  const colleague = await openWindow("/firm-admin");
  await colleague.getByText("Firm administration is for the firm’s owner and admins.").waitFor();

  const owner = await joinAs("owner@firm.example");
  await goTo(owner, "#/team");
  const role = owner.getByRole("combobox", { name: "Role of Daniel Okafor" });
  await role.selectOption("Admin");
  // This page was neither reloaded nor moved since the refusal, so the new role must have reached
  // it by itself.
  await colleague.getByRole("button", { name: "Playbook" }).click();
  await owner.getByRole("button", { name: "Daniel Okafor" }).press("Enter");
  await owner.getByText("Danger zone").waitFor();
  await expectAccessible(owner, "team");

  await goTo(owner, "#/firm-admin?section=playbook");
  // Locators look for their element only when used, so both can be made before either field is on
  // the page.
  const [ownText, theirText] = [owner, colleague].map((page) => page.getByRole("textbox", { name: "Firm playbook" }));
  // The time makes the text differ from what an earlier run saved, so the owner can't see a match
  // before this one is saved.
  const rule = `Letters end with “Very truly yours”. ${Date.now()}`;
  await theirText?.fill(rule);
  // Leaving with unsaved text brings up a question, and staying must keep the text for the save
  // that follows.
  await colleague.getByRole("button", { name: "General" }).click();
  await colleague.getByRole("button", { name: "Keep editing" }).click();
  await colleague.getByRole("button", { name: "Save", exact: true }).click();
  // The owner's page isn't reloaded, so the text can arrive only by way of the live update.
  await expect.poll(() => ownText?.inputValue()).toBe(rule);
  for (const section of ["General", "Playbook", "Letterhead", "Offices", "Conflicts"]) {
    await owner.getByRole("button", { name: section, exact: true }).press("Enter");
    await expectAccessible(owner, section);
  }

  // Gives the colleague some use of the model, so that the owner's billing has something to show
  // under that name.
  await scriptModel({ steps: [{ text: "It requires certified mail." }] });
  await openMatter(colleague);
  await ask(colleague, "What notice does the lease require?");
  await colleague.getByText("It requires certified mail.").first().waitFor();
  await owner.getByRole("button", { name: "Billing" }).press("Enter");
  await owner.getByRole("button", { name: "Daniel Okafor" }).press("Enter");
  await owner.getByText("AI — reading & context").waitFor();
  await expectAccessible(owner, "usage");

  await goTo(owner, "#/team");
  // Takes the right away again and also restores the state with which the next run begins.
  await role.selectOption("Member");
  await goTo(colleague, "#/firm-admin");
  await colleague.getByText("Firm administration is for the firm’s owner and admins.").waitFor();

  await goTo(owner, "#/firm-admin?section=playbook");
  const proposal = owner.getByRole("listitem").filter({ hasText: "Limitation of liability" });
  await proposal.getByRole("button", { name: "Write new position" }).click();
  const position = proposal.getByRole("textbox");
  // The section number and the agreement tie this wording to one deal, and it is turned back. The
  // second wording states the same cap in general terms.
  await position.fill("Twice the yearly fees, in section 12.2 of the supply agreement.");
  await proposal.getByRole("button", { name: "Accept with this language" }).click();
  await proposal.getByText("These words tell of one client’s deal.").waitFor();
  await proposal.getByRole("button", { name: "Write new position" }).click();
  await position.fill("Liability is capped at twice the fees paid in a year.");
  await proposal.getByRole("button", { name: "Accept with this language" }).click();
  // The last step: it can't be taken twice.
  await proposal.waitFor({ state: "detached" });
});
