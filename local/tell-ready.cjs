/**
 * Loaded by `--require` into the application, in either shell: tells the launcher when the first window can be used.
 * Asking the page from in here needs no debugging port, which would be open to every account of the machine.
 */
const { setTimeout: pause } = require("node:timers/promises");
const { app } = require("electron");

const RETRY_MS = 25;
/** A page that is replaced in the middle of a question may never answer it. */
const ANSWER_LIMIT_MS = 1_000;
const IS_SIGNED_IN = "api.auth.getSession().then(({ state }) => state === 'unlocked')";
/** Answers once there is something to click, which waiting screens do not have. */
const BECOMES_USABLE = `new Promise((done) => {
  const isUsable = () => document.querySelector("#root :is(button, a[href])") !== null;
  if (isUsable()) return done(true);
  new MutationObserver((_changes, observer) => {
    if (!isUsable()) return;
    observer.disconnect();
    done(true);
  }).observe(document, { childList: true, subtree: true });
})`;

app.once("browser-window-created", async (_event, window) => {
  const ask = (condition) =>
    Promise.race([window.webContents.executeJavaScript(condition).catch(() => false), pause(ANSWER_LIMIT_MS)]);
  for (const condition of process.env.TOLVO_SIGN_IN_AS ? [IS_SIGNED_IN, BECOMES_USABLE] : [BECOMES_USABLE]) {
    // A page that is still being replaced has no world to ask in, which is as good as no.
    while (!window.isDestroyed() && !(await ask(condition))) await pause(RETRY_MS);
  }
  if (!window.isDestroyed() && process.connected) process.send("ready");
});
