/** The steps by which a new firm gets ready, such as letterhead and playbook, and which of them are done or skipped. */
import { v } from "convex/values";
import { isStaff } from "../shared/matters/roles";
import type { Doc } from "./_generated/dataModel";
import { type QueryCtx, query } from "./_generated/server";
import { findOrg, requireOrg } from "./access";
import { findLetterhead } from "./lib/firm/letterheads";
import { findPrimaryOffice } from "./lib/firm/offices";
import { mutation } from "./lib/mutation";
import { activeMembers } from "./lib/people";

/**
 * One entry of the checklist. Its id is what accountOf switches on and what setupSkipped stores,
 * so renaming one would make firms' stored skips miss their step.
 */
type Step = {
  id: "profile" | "letterhead" | "playbook" | "team" | "client-matter" | "company-documents";
  label: string;
  detail: string;
  help: string;
  example?: string;
  cta?: string;
  href: string;
};

/**
 * Shared by both editions, each of which adds an example of its own.
 */
const PLAYBOOK: Step = {
  id: "playbook",
  label: "Write your playbook",
  detail: "Five questions, and Tolvo writes the first version.",
  help: "House rules in plain words save you from repeating them in every chat.",
  cta: "Answer questions",
  href: "/firm-admin?section=playbook",
};
const TEAM: Step = {
  id: "team",
  label: "Invite your team",
  detail: "Colleagues work on matters together with Tolvo.",
  help: "Each person has an account of their own and sees the matters they are assigned to.",
  cta: "Invite",
  href: "/team",
};
/**
 * Leaves out the detail, so the type check fails for an edition that doesn't supply one.
 */
const FIRST_MATTER: Omit<Step, "detail"> = {
  id: "client-matter",
  label: "Open your first matter",
  help: "Everything Tolvo reads and writes belongs to a matter.",
  cta: "Open a matter",
  href: "/matters?new=1",
};

/**
 * The steps of each edition, in the order in which the checklist returns them.
 */
const STEPS: Record<Doc<"organizations">["edition"], Step[]> = {
  firm: [
    {
      id: "profile",
      label: "Complete your firm's profile",
      detail: "Its home state and main office.",
      help: "Tolvo puts the firm's address on letters and starts from the law of its home state.",
      cta: "Open profile",
      href: "/firm-admin?section=general",
    },
    {
      id: "letterhead",
      label: "Upload your letterhead",
      detail: "Letters go out on it; court papers never do.",
      help: "Tolvo takes the headers, footers and margins of your Word file for every outgoing letter, and follows the way your model letter opens and closes.",
      example: "The letter you sent last is a good model.",
      cta: "Upload letterhead",
      href: "/firm-admin?section=letterhead",
    },
    { ...PLAYBOOK, example: "Demand letters give the other side 14 days to answer." },
    TEAM,
    { ...FIRST_MATTER, detail: "A client, and what you do for them." },
  ],
  in_house: [
    { ...PLAYBOOK, example: "Contracts above $100,000 go to the general counsel." },
    {
      id: "company-documents",
      label: "Add your company's documents",
      detail: "Bylaws, policies and templates that every matter may need.",
      help: "They are read along on all of the company's matters.",
      cta: "Open company",
      href: "/company",
    },
    TEAM,
    { ...FIRST_MATTER, detail: "A contract, a dispute or a question." },
  ],
};

/**
 * Puts the fixed steps of the firm's edition together with what the database says about each.
 * Nothing stores that a step is done: accountOf works it out on every read, so a step opens again
 * when its letterhead or playbook is gone. Only skips are stored.
 */
export const checklist = query({
  args: { organizationId: v.string() },
  handler: async (ctx, { organizationId }) => {
    const firm = await findOrg(ctx, "orgAdmin", organizationId);
    // Null means there is no checklist to show, which differs from a complete one.
    if (!firm || firm.isPersonal) return null;
    const items = await Promise.all(
      STEPS[firm.edition].map(async (step) => {
        const skipped = firm.setupSkipped?.includes(step.id) ?? false;
        const summary = await accountOf(ctx, firm, step.id);
        // Its other half stands elsewhere.
        const isHalf = step.id === "profile" && summary === undefined && firm.primaryState;
        // With a home state but no office yet, the profile step leads to the offices instead. This
        // is spread after the step so that it replaces the step's own cta and href; in other cases
        // there is nothing to spread.
        const rest = isHalf && { cta: "Add main office", href: "/firm-admin?section=offices" };
        // An empty summary still means done, hence the comparison with undefined. A written
        // playbook gives "", so the item has done true and no summary at all.
        return { ...step, ...rest, done: summary !== undefined, ...(summary && { summary }), skipped };
      }),
    );
    // A skipped step counts like a done one here, though the item keeps the two apart.
    return { complete: items.every((item) => item.done || item.skipped), items };
  },
});

/** What the firm has done of a step, in a few words or none; undefined while it is open. */
async function accountOf(ctx: QueryCtx, firm: Doc<"organizations">, step: Step["id"]): Promise<string | undefined> {
  const organizationId = firm._id;
  switch (step) {
    case "profile": {
      // Both halves are needed: without a home state the office isn't even looked up, and the step
      // stays open. The summary is the first of street, city and label that is set.
      const office = firm.primaryState ? await findPrimaryOffice(ctx, organizationId) : undefined;
      return office && (office.line1 ?? office.city ?? office.label);
    }
    case "letterhead":
      return (await findLetterhead(ctx, organizationId))?.fileName;
    case "playbook": {
      const playbook = await ctx.db
        .query("playbooks")
        .withIndex("by_org", (q) => q.eq("organizationId", organizationId))
        .first();
      // A playbook record without text leaves the step open.
      return playbook?.markdown ? "" : undefined;
    }
    case "team": {
      const users = await Promise.all(
        (await activeMembers(ctx, organizationId)).map((seat) => ctx.db.get(seat.userId)),
      );
      // Tolvo's own staff help the firm; they are not its team.
      const { length } = users.filter((user) => user && !isStaff(user));
      // One person alone is no team yet. Three members give "3 people", and invitations are then
      // not looked at.
      if (length > 1) return `${length} people`;
      const invites = await ctx.db
        .query("teamInvites")
        .withIndex("by_org", (q) => q.eq("organizationId", organizationId))
        .collect();
      // Only pending invitations count: a lone member with two of them gets "2 invited", which
      // already makes the step done.
      const invited = invites.filter((invite) => invite.status === "pending").length;
      return invited > 0 ? `${invited} invited` : undefined;
    }
    case "client-matter": {
      const matters = ctx.db
        .query("projects")
        .withIndex("by_org_status", (q) => q.eq("organizationId", organizationId));
      // A draft doesn't count as opened. The summary is the name of the first matter found that is
      // past that state.
      return (await matters.filter((q) => q.neq(q.field("status"), "draft")).first())?.name;
    }
    case "company-documents": {
      const { companyPartyId } = firm;
      // Without a party that stands for the company there can be no documents of its own to look
      // for.
      if (!companyPartyId) return undefined;
      const library = ctx.db.query("documents").withIndex("by_client", (q) => q.eq("clientPartyId", companyPartyId));
      return (await library.first()) ? "" : undefined;
    }
  }
}

export const setItemSkipped = mutation({
  args: { organizationId: v.id("organizations"), itemId: v.string(), skipped: v.boolean() },
  handler: async (ctx, { organizationId, itemId, skipped }) => {
    const firm = await requireOrg(ctx, "orgAdmin", organizationId);
    // The id is taken out first in either case, so skipping twice stores it once, and taking back
    // a skip that was never made changes nothing.
    const others = (firm.setupSkipped ?? []).filter((id) => id !== itemId);
    await ctx.db.patch(organizationId, { setupSkipped: skipped ? [...others, itemId] : others });
  },
});
