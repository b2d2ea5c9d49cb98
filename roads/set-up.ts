/** A road that failed leaves a picture of the main window, and the next one an application that was started anew. */
import { beforeEach, onTestFinished } from "vitest";
import { mainWindow, restart, screenshot } from "./application";

beforeEach(() => {
  onTestFinished(async ({ task }) => {
    if (task.result?.state !== "fail") return;
    // There may be no window any more.
    await mainWindow().then(
      (page) => screenshot(page, `failed ${task.name} main window`),
      () => undefined,
    );
    // It may have left the application signed out, or none at all.
    await restart("kill");
  });
});
