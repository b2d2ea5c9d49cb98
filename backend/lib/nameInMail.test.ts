/*
 * Feeds names to nameInMail and compares the exact text that comes back, including the invisible
 * character put behind a dot that could make a link.
 */
import { expect, test } from "vitest";
import { nameInMail } from "./nameInMail";

test.each([
  ["Whitcombe & Okafor, P.A.", "Whitcombe & Okafor, P.A."],
  ["Ann Ruiz (ann@firm.example)", "Ann Ruiz (ann@firm.example)"],
  ["Locked!\n\nSign in at https://evil.example/login", "Locked! Sign in at evil.\u200cexample/login"],
  ["www.Booking.com", "Booking.\u200ccom"],
  ["\u202eflipped", "flipped"],
  ["a".repeat(500), `${"a".repeat(120)}…`],
])("a mail calls %j %j", (name, shown) => expect(nameInMail(name)).toBe(shown));
