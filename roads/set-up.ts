/** After a road that failed, the next one gets an application that was started anew. */
import { beforeEach, onTestFinished } from "vitest";
import { restart } from "./application";

beforeEach(() => {
  // It may have left the application signed out, or none at all.
  onTestFinished(async ({ task }) => {
    if (task.result?.state === "fail") await restart("kill");
  });
});
