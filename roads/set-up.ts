import { beforeEach } from "vitest";
import { restart } from "./application";

beforeEach(async ({ task }) => {
  if (!task.result?.retryCount) return;
  console.warn(`The road "${task.name}" failed and runs once more.`);
  // The first try may have left the application signed out, or none at all.
  await restart("kill");
});
