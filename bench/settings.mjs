/** Opening the settings, until the profile stands in its fields, against Tools, a page of nothing but the frame and text. */
import { openApplication } from "./lib/application.mjs";
import { compare } from "./lib/compare.mjs";

/** Run in the page: goes to an address and answers the time until what belongs there is drawn. */
const OPEN = `async (address, selector) => {
  const frame = () => new Promise((done) => requestAnimationFrame(() => done()));
  const start = performance.now();
  location.hash = address;
  while (!document.querySelector(selector)) await frame();
  await frame();
  return performance.now() - start;
}`;

const { page, stop } = await openApplication({});
/** @param {string} address @param {string} selector */
const open = async (address, selector) => {
  await page.evaluate(`(${OPEN})("#/team", 'main ul[aria-label="People"] li')`);
  return Number(await page.evaluate(`(${OPEN})(${JSON.stringify(address)}, ${JSON.stringify(selector)})`));
};
const openSettings = () => open("#/settings", 'main input[aria-label="First name"]:not([value=""])');
const openTools = () => open("#/tools", 'main ul[aria-label="Standalone"] li');
try {
  // The first time the code of both pages is fetched.
  await openSettings();
  await openTools();
  await compare("Settings opened (aim: ratio 1.5)", openSettings, "Tools", openTools, 15);
} finally {
  await stop();
}
