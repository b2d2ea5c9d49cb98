/** How fast every citation of a brief is found, and whether a long brief costs more than its length. */
import { readFileSync } from "node:fs";
import { buildForBench } from "./lib/built.mjs";
import { compare, timed } from "./lib/compare.mjs";

const built = await buildForBench("citations", ["shared/legal/citations/parse-citations.ts"]);
/** @type {typeof import("../shared/legal/citations/parse-citations")} */
const { parseCitations } = await import(`${built}/parse-citations.js`);

const opinions = readFileSync("local/services/corpus/opinions.jsonl", "utf8")
  .split("\n")
  .filter(Boolean)
  .map((line) => JSON.parse(line).text)
  .join("\n\n");
const MEGABYTE = 1_000_000;
const long = opinions.repeat(Math.ceil((10 * MEGABYTE) / opinions.length)).slice(0, 10 * MEGABYTE);
const short = long.slice(0, MEGABYTE);

const readLong = () => timed(async () => parseCitations(long));
const readShort = () =>
  timed(async () => {
    for (let i = 0; i < 10; i++) parseCitations(short);
  });
await readLong();
await readShort();
await compare("10 MB of opinions (aims: 1,000 ms, ratio 1.1)", readLong, "ten times 1 MB", readShort);
