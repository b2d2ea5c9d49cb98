/** The desktop process's start: a list of calls in the order in which they must happen. */
import { app } from "electron";
import { createWindow } from "./shell/window";

void app.whenReady().then(() => {
  createWindow();
});

app.on("window-all-closed", () => {
  if (process.platform !== "darwin") app.quit();
});
