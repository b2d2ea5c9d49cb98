/*
 * Gives the three rights one access level, 2, so that the differing answers can come only from the
 * source of the access.
 */
import { expect, test } from "vitest";
import { mayAdd, mayErase, mayWork } from "./matter-rights";

test.each([
  ["somebody of the firm", "team", [true, true, true]],
  ["support staff, who put papers aside and delete none", "support", [true, true, false]],
  ["a guest", "guest", [true, false, false]],
] as const)("what is offered to %s", (_, source, offered) => {
  const access = { level: 2, source, canAsk: true } as const;
  expect([mayAdd, mayWork, mayErase].map((may) => may(access))).toEqual(offered);
});
