/*
 * Checks which privilege `privilegeIn` reads from a heading: where both kinds are named,
 * attorney-client wins, and "Confidential" alone claims none.
 */
import { expect, test } from "vitest";
import { PRIVILEGE_HEADER } from "../../../shared/chats/draft-phrases";
import { privilegeIn } from "./privilegeWords";

test.each([
  [PRIVILEGE_HEADER, "work_product"],
  ["Privileged & Confidential", "attorney_client"],
  ["PRIVILEGED AND CONFIDENTIAL: Attorney-Client Communication and Attorney Work Product", "attorney_client"],
  ["Confidential", undefined],
])("a paper headed “%s” claims to be %s", (header, flag) => expect(privilegeIn(header)).toBe(flag));
