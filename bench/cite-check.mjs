/** A cite check of 60,000 characters, as the window asks for it and as the user sees it, against the verifier alone. */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { openApplication } from "./lib/application.mjs";
import { buildForBench } from "./lib/built.mjs";
import { compare, timed } from "./lib/compare.mjs";

const LENGTH = 60_000;
const CASES = 100;
const SECTIONS = 50;
const ROUNDS = 7;
const PROSE = "The tenant gave notice in writing, and nobody at the office had read the letter until late in May. ";

const root = join(import.meta.dirname, "..");
const out = await buildForBench("cite-check", {
  verifier: "shared/legal/verifier/verify.ts",
  transport: "shared/legal/verifier/testing.ts",
});
/** @type {typeof import("../shared/legal/verifier/verify")} */
const { verifyCitationsInText } = await import(`${out}/verifier.js`);
/** @type {typeof import("../shared/legal/verifier/testing")} */
const { transportTo } = await import(`${out}/transport.js`);

/** @param {string} name @returns {{ caseName: string, citation: string, year: number }[]} */
const corpus = (name) =>
  readFileSync(join(root, `local/services/corpus/${name}.jsonl`), "utf8")
    .split("\n")
    .filter(Boolean)
    .map((line) => JSON.parse(line));
const cases = corpus("case-index");
const sections = corpus("us-statutes");

/** Each brief cites other law: what was looked up once is remembered. */
function briefOf(/** @type {number} */ round) {
  const cites = [
    ...cases
      .slice(round * CASES, (round + 1) * CASES)
      .map(({ caseName, citation, year }) => `${caseName}, ${citation} (${year}).`),
    ...sections.slice(round * SECTIONS, (round + 1) * SECTIONS).map(({ citation }) => `See ${citation}.`),
  ];
  const room = Math.floor((LENGTH - cites.join("\n").length) / cites.length) - 1;
  return cites
    .map((cite) => `${PROSE.repeat(5).slice(0, room)} ${cite}`)
    .join("\n")
    .slice(0, LENGTH);
}

/** Run in the page: answers the time until the window has the verdicts. */
const ASK = `async (brief) => {
  const start = performance.now();
  const { results } = await api.citecheck.verify(brief);
  if (results.length < ${CASES}) throw new Error("Not all citations were checked.");
  return performance.now() - start;
}`;

/** Run in the page: answers the time until they are drawn. */
const CHECK = `async () => {
  const frame = () => new Promise((done) => requestAnimationFrame(() => done()));
  const verdicts = () => document.querySelector('main ul[aria-label="Citations"]');
  const former = verdicts();
  // By the time that somebody clicks, the pasted text stands there.
  await frame();
  await frame();
  const start = performance.now();
  [...document.querySelectorAll("main button")].find((each) => each.textContent.includes("Check citations")).click();
  do await frame(); while (!verdicts() || verdicts() === former);
  await frame();
  return performance.now() - start;
}`;

const { page, gateway, stop } = await openApplication({});
try {
  const token = String(await page.evaluate("api.auth.getSession().then((session) => session.accessToken)"));
  const transport = transportTo(gateway, token);
  await page.evaluate("location.hash = '#/tools/citecheck'");
  // The screen remembers what it has looked up, so each of its checks gets a brief of its own.
  let round = 0;
  const verify = async () => {
    const brief = briefOf(round++);
    return timed(() => verifyCitationsInText(brief, { transport }));
  };
  const ask = async () => Number(await page.evaluate(`(${ASK})(${JSON.stringify(briefOf(round))})`));
  const check = async () => {
    await page.getByLabel("Text to check").fill(briefOf(round));
    return Number(await page.evaluate(`(${CHECK})()`));
  };
  await check();
  await verify();
  await compare("a brief of 60,000 characters checked (aim: ratio 1)", ask, "the verifier alone", verify, ROUNDS);
  await compare("from the click to the drawn verdicts", check, "the verifier alone", verify, ROUNDS);
} finally {
  await stop();
}
