import { readdirSync, readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { addresses, mainWindow, restart } from "./application";

test("a killed start leaves nothing behind, and the next one finds what the page stored", async () => {
  const { data } = await addresses();
  const page = await mainWindow();
  await page.evaluate(() => localStorage.setItem("kept", "yes"));
  const before = programsOf(data);
  expect(before.length).toBeGreaterThan(2);

  await restart("orphan");

  expect(await (await mainWindow()).evaluate(() => localStorage.getItem("kept"))).toBe("yes");
  expect(programsOf(data).filter((pid) => before.includes(pid))).toEqual([]);
});

/** The programs whose command line names the folder. */
function programsOf(folder: string): string[] {
  return readdirSync("/proc")
    .filter((name) => /^\d+$/.test(name))
    .filter((pid) => {
      try {
        return readFileSync(`/proc/${pid}/cmdline`, "utf8").includes(folder);
      } catch {
        return false; // ended meanwhile
      }
    });
}
