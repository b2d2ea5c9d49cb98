/*
 * Pins down in tables who may give which roles and suspend whom, and how a typed limit becomes
 * cents and a label. The rules are called directly, without rendering anything.
 */
import { expect, test } from "vitest";
import { limitLabel, parseLimit } from "./ai-cap-rules";
import { canSuspend, type FirmRole, roleChoices } from "./role-rules";

/**
 * All three share one userId, so "viewer" in the table below means oneself and "other" somebody
 * else.
 */
const viewers = {
  member: { userId: "viewer", canManage: false, isOwner: false },
  admin: { userId: "viewer", canManage: true, isOwner: false },
  owner: { userId: "viewer", canManage: true, isOwner: true },
};

test.each<[keyof typeof viewers, string, FirmRole, number, boolean]>([
  ["member", "other", "member", 0, false],
  ["admin", "viewer", "admin", 0, false],
  ["admin", "other", "owner", 0, false],
  ["admin", "other", "admin", 2, true],
  ["owner", "viewer", "owner", 0, false],
  ["owner", "other", "owner", 3, false],
  ["owner", "other", "member", 3, true],
])("for a %s, %s as %s has %d roles to choose from", (viewer, userId, role, choices, suspends) => {
  const member = { userId, role } as Parameters<typeof roleChoices>[1];
  expect(roleChoices(viewers[viewer], member)).toHaveLength(choices);
  expect(canSuspend(viewers[viewer], member)).toBe(suspends);
});

// Blank text gives null, unreadable text undefined. "1.005" guards the rounding: in floating point
// 1.005 * 100 falls just below 100.5 and would round to 100.
test.each([
  [" ", null],
  ["25", 2500],
  ["$2,500", 250_000],
  ["1,234,567.89 a month", 123_456_789],
  ["12.345", 1235],
  ["1.005", 101],
  ["1e2", 10_000],
  ["1,5", 100],
  ["-3", undefined],
  ["much", undefined],
])("a limit typed as %j is %s cents", (text, cents) => expect(parseLimit(text)).toBe(cents));

test.each([
  [250_000, "$2,500/mo"],
  [2550, "$25.5/mo"],
  [0, "$0/mo"],
  [null, "No extra limit"],
])("%s cents read %s", (cents, label) => expect(limitLabel(cents)).toBe(label));
