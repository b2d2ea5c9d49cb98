/**
 * The processor time of listening for the wake phrase, against the bare engine given the same minute of speech. It needs
 * the engine's model: TOLVO_WAKE_MODEL_DIR names its folder.
 */
import { execFileSync, fork } from "node:child_process";
import { existsSync, mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { compare } from "./lib/compare.mjs";

const MINUTE_BYTES = 60 * 16_000 * 2;
const PIECE_BYTES = 3200;
/** What Electron gives the listener as its port to the desktop process, and a way to ask what it has cost. */
const PORT = `
  import { EventEmitter } from "node:events";
  process.parentPort = Object.assign(new EventEmitter(), { postMessage: (message) => process.send(message) });
  process.on("message", (data) => {
    if (data === "cost") process.send({ type: "cost", ...process.cpuUsage() });
    else process.parentPort.emit("message", { data });
  });`;

const model = process.env.TOLVO_WAKE_MODEL_DIR ?? "";
if (!existsSync(join(model, "keywords.txt"))) {
  console.log("the wake phrase: not measured, as its model is not on this computer (TOLVO_WAKE_MODEL_DIR)");
  process.exit();
}
const speech = speak();
const listener = fileURLToPath(new URL("../out/main/wake-word-worker.js", import.meta.url));
const engine = fileURLToPath(new URL("lib/bare-wake-engine.mjs", import.meta.url));
await compare(
  "a minute of listening for the wake phrase (aim: ratio 1.2)",
  () => costOf(listener),
  "the bare engine",
  () => costOf(engine),
);

/** @param {string} program */
async function costOf(program) {
  const execArgv = [`--import=data:text/javascript,${encodeURIComponent(PORT)}`];
  const child = fork(program, { execArgv, serialization: "advanced" });
  /** @param {string} kind @returns {Promise<any>} */
  const next = (kind) =>
    new Promise((done, fail) => {
      const take = (/** @type {any} */ message) => {
        if (message.type !== kind) return;
        child.off("message", take);
        done(message);
      };
      child.on("message", take).once("exit", () => fail(new Error(`${program} has ended.`)));
    });
  const cost = async () => {
    const answer = next("cost");
    child.send("cost");
    const { user, system } = await answer;
    return (user + system) / 1000;
  };
  await next("ready");
  const before = await cost();
  for (let at = 0; at < speech.length; at += PIECE_BYTES) {
    child.send({ type: "audio", pcm: new Uint8Array(speech.subarray(at, at + PIECE_BYTES)) });
  }
  const after = await cost();
  child.removeAllListeners("exit");
  child.kill();
  return after - before;
}

function speak() {
  const folder = mkdtempSync(join(tmpdir(), "tolvo-bench-"));
  const [spoken, file] = [join(folder, "spoken.wav"), join(folder, "heard.raw")];
  execFileSync("espeak-ng", [
    "-v",
    "en-us",
    "-w",
    spoken,
    "The rent is due on Monday, and the roof leaks. ".repeat(30),
  ]);
  execFileSync("ffmpeg", ["-loglevel", "error", "-i", spoken, "-ar", "16000", "-ac", "1", "-f", "s16le", file]);
  const sound = readFileSync(file).subarray(0, MINUTE_BYTES);
  rmSync(folder, { recursive: true });
  return sound;
}
