// @vitest-environment happy-dom
import { cleanup, render } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import type { Id } from "../../backend/_generated/dataModel";
import { FirmOfMatter, useSay } from "./firm";

/**
 * Hoisted because `vi.mock` runs before the imports, and its factory reads this. An organization
 * without an entry gives undefined, which `useEdition` takes as still loading.
 */
const seats = vi.hoisted((): Record<string, { edition: string } | undefined> => ({}));
const [firm, department] = ["firm", "department"] as Id<"organizations">[];
vi.mock("convex/react", () => ({
  useQuery: (_: unknown, args: "skip" | { organizationId: string }) =>
    args === "skip" ? undefined : seats[args.organizationId],
}));
const user = vi.hoisted(() => ({ activeOrg: undefined as unknown, orgs: [] as unknown[] }));
vi.mock("./session/user", () => ({ useUser: () => user }));
afterEach(cleanup);

const Words = () => useSay()("Your firm");

// No seat is set yet, so the edition can only come from the user's own `orgs`.
test("a screen speaks a department's words from its first drawing on", () => {
  user.activeOrg = { _id: department, edition: "in_house" };
  user.orgs = [user.activeOrg];
  expect(render(<Words />).container.textContent).toBe("Your legal department");
});

test("a matter speaks to its guests as it does to whom it belongs to", () => {
  user.activeOrg = { _id: firm, edition: "firm" };
  user.orgs = [user.activeOrg];
  // The department is not among the user's `orgs`, so its edition has to come from this seat,
  // found by the id in `FirmOfMatter`, which goes before the active firm.
  seats[department as string] = { edition: "in_house" };
  const onMatter = render(
    <FirmOfMatter value={department}>
      <Words />
    </FirmOfMatter>,
  );
  expect(onMatter.container.textContent).toBe("Your legal department");
});
