/**
 * Loaded by `--require` into the application, in either shell: tells the launcher when the first window can be used.
 * Asking the page from in here needs no debugging port, which would be open to every account of the machine.
 */
const { app } = require("electron");

const POLL_MS = 25;
/** There is something to click, which waiting screens do not have. */
const IS_USABLE = "document.querySelector('#root :is(button, a[href])') !== null";
const IS_SIGNED_IN = "api.auth.getSession().then(({ state }) => state === 'unlocked')";

app.once("browser-window-created", async (_event, window) => {
  const conditions = process.env.TOLVO_SIGN_IN_AS ? [IS_SIGNED_IN, IS_USABLE] : [IS_USABLE];
  for (const condition of conditions) {
    // A page that is still being replaced has no world to ask in, which is as good as no.
    while (!window.isDestroyed() && !(await window.webContents.executeJavaScript(condition).catch(() => false))) {
      await new Promise((done) => setTimeout(done, POLL_MS));
    }
  }
  if (!window.isDestroyed() && process.connected) process.send("ready");
});
