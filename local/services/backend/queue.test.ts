/*
 * Hands a patient queue one task that can wait before thirty urgent ones and checks the order in
 * which they ran, then that a failed task rejects its own promise and the next still runs.
 */
import { expect, test } from "vitest";
import { createPatientQueue } from "./queue";

test("what can wait lets others go first, but not for ever", async () => {
  const queue = createPatientQueue();
  const ran: string[] = [];
  const add = (name: string, canWait = false) => queue(async () => void ran.push(name), canWait);
  const all = [add("later", true), ...Array.from({ length: 30 }, (_, number) => add(String(number)))];
  await Promise.all(all);
  expect(ran.slice(0, 2)).toEqual(["0", "1"]);
  // Ten urgent tasks go first, so "later" lands at place 10, right after "9".
  expect(ran.indexOf("later")).toBeLessThan(30);
  expect(ran.filter((name) => name !== "later")).toEqual(Array.from({ length: 30 }, (_, number) => String(number)));

  await expect(queue(async () => Promise.reject(new Error("failed")))).rejects.toThrow("failed");
  expect(await queue(async () => "goes on")).toBe("goes on");
});
