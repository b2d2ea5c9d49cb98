/*
 * Checks how the client list is filtered, ordered and grouped, and how a past moment is put into
 * words. Three made-up rows run through shownClients and toGroups, and relTime gets a fixed
 * present so that its answers don't depend on the day of the run.
 */
import { expect, test } from "vitest";
import type { Id } from "../../../backend/_generated/dataModel";
import { type ClientRow, relTime, shownClients, toGroups } from "./client-rows";

const client = (name: string, more: Partial<ClientRow> = {}): ClientRow => ({
  _id: name as Id<"parties">,
  name,
  aliases: [],
  isOrg: true,
  status: "active",
  matters: 1,
  activeMatters: 1,
  lastActivity: 10,
  favorite: false,
  mine: false,
  since: "",
  primaryContact: undefined,
  email: undefined,
  lead: undefined,
  ...more,
});
/**
 * Adler and Brandt keep the default lastActivity of 10, so sorting by activity has a tie to
 * settle; Adler alone has no lead.
 */
const ROWS = [
  client("Calloway", { lead: { name: "Zoe", initials: "Z" }, lastActivity: 5, mine: true }),
  client("Adler", { status: "prospect", matters: 0 }),
  client("Brandt", { lead: { name: "Ana", initials: "A" }, matters: 3, favorite: true }),
];

test.each([
  ["newest first, equal times by name", "firm", "activity", "desc", ["Adler", "Brandt", "Calloway"]],
  ["without a lead last, also when reversed", "firm", "lead", "desc", ["Calloway", "Brandt", "Adler"]],
  ["by status, not by its letters; ties stay newest first", "firm", "status", "desc", ["Adler", "Brandt", "Calloway"]],
  ["all matters count", "firm", "matters", "desc", ["Brandt", "Calloway", "Adler"]],
  ["only mine", "mine", "name", "asc", ["Calloway"]],
] as const)("%s", (_, scope, key, dir, names) => {
  expect(shownClients(ROWS, { view: "active", scope }, { key, dir }).map((row) => row.name)).toEqual(names);
});

test("closed clients are shown to everybody, in one list", () => {
  // Only Calloway is mine, so all three names coming back shows that the scope is ignored here.
  const shown = shownClients(ROWS, { view: "archived", scope: "mine" }, { key: "name", dir: "asc" });
  const names = (view: "archived" | "active") => toGroups(shown, view).map(({ rows }) => rows.map(({ name }) => name));
  expect(names("archived")).toEqual([["Adler", "Brandt", "Calloway"]]);
  expect(names("active")).toEqual([["Brandt"], ["Adler", "Calloway"]]);
});

test.each([
  [-5, "Just now"],
  [0.98, "Just now"],
  [23.9, "23h ago"],
  [24, "Yesterday"],
  [47, "Yesterday"],
  [48, "2d ago"],
  [7 * 24, "Mar 5, 24"],
])("%d hours ago reads %s", (hours, text) => {
  // Noon leaves room on both sides: a clock change in the week before can't push the 7-day case
  // off March 5.
  const now = new Date(2024, 2, 12, 12).getTime();
  expect(relTime(now - hours * 3_600_000, now)).toBe(text);
});
