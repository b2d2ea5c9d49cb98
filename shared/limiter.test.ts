import { expect, test } from "vitest";
import { createConnections } from "./limiter";

test("so many of a group run at once, the next when one ends or fails, and no group waits for another", async () => {
  const connections = createConnections(2);
  const begun: string[] = [];
  const ends = new Map<string, (isFine: boolean) => void>();
  const send = (group: string, name: string) =>
    connections(group, () => {
      begun.push(name);
      return new Promise<string>((done, fail) => {
        ends.set(name, (isFine) => (isFine ? done(name) : fail(new Error(name))));
      });
    });
  const first = ["a", "b", "c", "d"].map((name) => send("one", name));
  const other = send("two", "x");
  expect(begun.join("")).toBe("abx");
  ends.get("b")?.(false);
  await expect(first[1]).rejects.toThrow("b");
  expect(begun.join("")).toBe("abxc");
  ends.get("a")?.(true);
  await first[0];
  expect(begun.join("")).toBe("abxcd");
  for (const name of ["c", "d", "x"]) ends.get(name)?.(true);
  expect(await Promise.all([first[2], first[3], other])).toEqual(["c", "d", "x"]);
});
