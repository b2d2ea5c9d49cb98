import { beforeEach } from "vitest";

beforeEach(({ task }) => {
  if (task.result?.retryCount) console.warn(`The road "${task.name}" failed and runs once more.`);
});
