/** Settles who the process is and where its files lie. Imported first: other modules compute paths as they load. */
import "./self-test";
import { app } from "electron";

app.setName(app.isPackaged ? "Tolvo Law" : "Tolvo Law (dev)");
if (process.platform === "win32") app.setAppUserModelId("law.tolvo.desktop");
if (!app.isPackaged && process.env.TOLVO_USER_DATA) app.setPath("userData", process.env.TOLVO_USER_DATA);
// On Linux this would seal the sign-in with a key that everybody knows; the desktop's keyring does it there.
if (process.platform !== "linux") app.commandLine.appendSwitch("password-store", "basic");
