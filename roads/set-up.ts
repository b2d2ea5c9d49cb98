import { beforeEach } from "vitest";
import { mainWindow, restart, screenshot } from "./application";

beforeEach(async ({ task }) => {
  if (!task.result?.retryCount) return;
  const reasons = task.result.errors?.map(({ message, stack }) => stack ?? message).join("\n");
  console.warn(`The road "${task.name}" failed and runs once more.\n${reasons}`);
  await mainWindow()
    .then((page) => screenshot(page, `first try ${task.name}`))
    .catch(() => {}); // There may be no window any more, and the reason stands above.
  // The first try may have left the application signed out, or none at all.
  await restart("kill");
});
