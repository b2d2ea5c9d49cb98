/** A letter typed where a new matter's client is searched: in a firm with 20,000 people against one with 100. */
import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { openApplication, typeLetter } from "./lib/application.mjs";
import { openStoppedBackend } from "./lib/backend.mjs";

const PEOPLE = Number(process.env.BENCH_PEOPLE ?? 20_000);
const FIRST = "Elena Mara Ruben Daniel Priya Marcus Dana Curtis Amara Simon Joanne Howard Thomas Leon Grace Erik".split(
  " ",
);
const LAST = "Reyes Velt Salcido Okafor Raman Bell Whitlock Dale Nwosu Arliss Pike Tull Corrigan Petty Marsh".split(
  " ",
);

const data = mkdtempSync(join(tmpdir(), "tolvo-bench-"));
const first = await openApplication({}, data);
const [firm] = await first.backend.query(/** @type {any} */ ("organizations:listForUser"), {});
await first.stop(true);
await addPeople(100, 0);
const small = await measure(true);
await addPeople(PEOPLE - 100, 100);
const large = await measure(false);
console.log(
  `a letter typed among ${PEOPLE} people (aim 50 ms): ${large.toFixed(0)} ms; among 100: ${small.toFixed(0)} ms; ratio ${(large / small).toFixed(2)} (aim 2)`,
);

/** @param {number} count @param {number} from */
async function addPeople(count, from) {
  const backend = await openStoppedBackend(data);
  await backend.add("parties", count, (place) => {
    const number = from + place;
    const name = `${FIRST[number % FIRST.length]} ${LAST[(number * 7) % LAST.length]}-${number.toString(36)}`;
    return { organizationId: firm._id, name, email: `${number}@people.example` };
  });
  await backend.stop();
}

/** @param {boolean} keepsData */
async function measure(keepsData) {
  const { page, stop } = await openApplication({}, data);
  try {
    await page.evaluate("location.hash = '#/matters?new=1'");
    const field = page.getByRole("dialog").getByRole("combobox").first();
    const times = /** @type {number[]} */ ([]);
    for (const name of ["Elena Reyes", "Howard Pike"]) {
      await field.fill(name.slice(0, 3));
      await page.locator("[role=listbox] [role=option]").first().waitFor({ timeout: 120_000 });
      for (const letter of name.slice(3)) {
        await page.waitForTimeout(200);
        times.push(await typeLetter(page, "[role=dialog] [role=combobox]", letter));
      }
    }
    return times.sort((a, b) => a - b)[Math.floor(times.length / 2)] ?? Number.NaN;
  } finally {
    await stop(keepsData);
  }
}
