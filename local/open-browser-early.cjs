/**
 * Begins the application on the stand-in shell: the browser opens while the services still start, and the application
 * itself when the launcher has sent it their addresses.
 */
require("./tell-ready.cjs");
const { app } = require("electron");

app.setPath("userData", process.env.TOLVO_USER_DATA);
// Where another instance has the folder, its browser has it too.
if (app.requestSingleInstanceLock()) void app.whenReady();
// Nothing else may keep the program alive yet.
const waiting = setInterval(() => {}, 60_000);
process.once("message", (addresses) => {
  Object.assign(process.env, addresses);
  clearInterval(waiting);
  // Named by a variable, because the type check runs without a build.
  const application = "../out/bootstrap/bootstrap.js";
  require(application);
});
