/*
 * Checks the two rule functions as tables, without rendering a screen. The first table overrides a
 * few facts of a person who would get in, and so shows which fact holds them back and which one
 * wins when several apply. The second passes complete facts, since connectingKind has no common
 * starting point here.
 */
import { expect, test } from "vitest";
import { connectingKind } from "./connecting-rules";
import { firstRunStep } from "./first-run-rules";

/**
 * A firm and a personal organisation differ, for these rules, only in this flag.
 */
const firm = { isPersonal: false };
const own = { isPersonal: true };
const user = { role: "user", accountStatus: "active", onboardingCompletedAt: 1 };
/**
 * Left as it is, this yields “open”: there is a user, one organisation is a firm, and the setup
 * has a truthy time. A row's result therefore comes from its own overrides.
 */
const entering = {
  user,
  orgs: [own, firm],
  signInRefusal: null,
  hasInvite: false,
  hasJoinRequest: false,
  isGuest: false,
};

// An override replaces a whole fact, so rows that alter one field of the user spread the rest
// again. An explicit undefined also overrides, which is how the organisations go missing. For the
// guest, orgs holds only a personal one and a request waits, but isGuest skips “join-pending” and
// the finished setup gives “open”.
test.each([
  ["open", "somebody with a firm, whatever waits", { hasInvite: true, hasJoinRequest: true }],
  ["refused", "a refused sign-in without a record", { user: null, signInRefusal: "No" }],
  ["open", "a record that outlives a refusal", { signInRefusal: "No" }],
  ["connecting", "a record without its organisations", { orgs: undefined }],
  ["disabled", "a disabled account", { user: { ...user, accountStatus: "disabled" } }],
  ["invited", "an invited newcomer, staff too", { orgs: [own], hasInvite: true, user: { ...user, role: "staff" } }],
  ["join-pending", "a newcomer who asked to join", { orgs: [own], hasJoinRequest: true }],
  ["open", "a guest who asked to join", { orgs: [own], hasJoinRequest: true, isGuest: true }],
  ["open", "staff who asked to join", { orgs: [own], hasJoinRequest: true, user: { ...user, role: "admin" } }],
  ["finish-setup", "an unfinished set-up", { user: { ...user, onboardingCompletedAt: undefined } }],
])("%s for %s", (step, _, facts) => expect(firstRunStep({ ...entering, ...facts })).toBe(step));

// The rows fix the precedence: being offline for long wins over being stuck, and once online only
// isStuck leads to an explanation. Undefined means that the wait goes unexplained.
test.each([
  [undefined, { online: false, isLongOffline: false, isStuck: false, isAuthenticated: false }],
  ["offline", { online: false, isLongOffline: true, isStuck: true, isAuthenticated: false }],
  [undefined, { online: true, isLongOffline: true, isStuck: false, isAuthenticated: false }],
  ["sign-in", { online: true, isLongOffline: true, isStuck: true, isAuthenticated: false }],
  ["account", { online: true, isLongOffline: true, isStuck: true, isAuthenticated: true }],
])("a long wait is explained as %s", (kind, facts) => expect(connectingKind(facts)).toBe(kind));
