/** A brief of 60,000 characters on the Cite-Check screen, from the click to the drawn verdicts, against the verifier alone. */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { build } from "vite";
import { openApplication } from "./lib/application.mjs";
import { compare, timed } from "./lib/compare.mjs";

const LENGTH = 60_000;
const CASES = 100;
const SECTIONS = 50;
const ROUNDS = 7;
const PROSE = "The tenant gave notice in writing, and nobody at the office had read the letter until late in May. ";

const root = join(import.meta.dirname, "..");
const out = join(root, "out/bench/cite-check");
await build({
  root,
  configFile: false,
  logLevel: "warn",
  build: {
    ssr: true,
    outDir: out,
    target: "node20",
    rolldownOptions: {
      input: { verifier: "shared/legal/verifier/verify.ts", transport: "shared/legal/verifier/testing.ts" },
    },
  },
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

/** Run in the page: answers the time until the verdicts are drawn. */
const CHECK = `async () => {
  const frame = () => new Promise((done) => requestAnimationFrame(() => done()));
  const verdicts = () => document.querySelector('main ul[aria-label="Citations"]');
  const former = verdicts();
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
  let [ours, theirs] = [0, 0];
  const check = async () => {
    await page.getByLabel("Text to check").fill(briefOf(ours++));
    return Number(await page.evaluate(`(${CHECK})()`));
  };
  const verify = async () => {
    const brief = briefOf(theirs++);
    return timed(() => verifyCitationsInText(brief, { transport }));
  };
  await check();
  await verify();
  await compare("a brief of 60,000 characters checked (aim: ratio 1)", check, "the verifier alone", verify, ROUNDS);
} finally {
  await stop();
}
