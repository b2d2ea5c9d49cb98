import { v } from "convex/values";
import type { Doc } from "./_generated/dataModel";
import { mutation, type QueryCtx, query } from "./_generated/server";
import { findOrg, requireOrg } from "./access";
import { findLetterhead } from "./lib/letterheads";
import { findPrimaryOffice } from "./lib/offices";
import { activeMembers } from "./lib/people";

type Step = {
  id: "profile" | "letterhead" | "playbook" | "team" | "client-matter" | "company-documents";
  label: string;
  detail: string;
  help: string;
  example?: string;
  cta?: string;
  href: string;
};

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
      label: "Add your letterhead",
      detail: "A Word file with the firm's header and footer.",
      help: "Every outgoing letter is written on it. Court filings never are.",
      cta: "Add letterhead",
      href: "/firm-admin?section=letterhead",
    },
    {
      id: "playbook",
      label: "Write down how your firm works",
      detail: "A page that Tolvo reads before every task.",
      help: "House rules in plain words save you from repeating them in every chat.",
      example: "Demand letters give the other side 14 days to answer.",
      cta: "Open playbook",
      href: "/firm-admin?section=playbook",
    },
    {
      id: "team",
      label: "Invite your team",
      detail: "Colleagues work on matters together with Tolvo.",
      help: "Each person has an account of their own and sees the matters they are assigned to.",
      cta: "Invite",
      href: "/team",
    },
    {
      id: "client-matter",
      label: "Open your first matter",
      detail: "A client, and what you do for them.",
      help: "Everything Tolvo reads and writes belongs to a matter.",
      cta: "Open a matter",
      href: "/matters",
    },
  ],
  in_house: [
    {
      id: "playbook",
      label: "Write down how your department works",
      detail: "A page that Tolvo reads before every task.",
      help: "House rules in plain words save you from repeating them in every chat.",
      example: "Contracts above $100,000 go to the general counsel.",
      cta: "Open playbook",
      href: "/firm-admin?section=playbook",
    },
    {
      id: "company-documents",
      label: "Add your company's documents",
      detail: "Bylaws, policies and templates that every matter may need.",
      help: "They are read along on all of the company's matters.",
      cta: "Open company",
      href: "/company",
    },
    {
      id: "team",
      label: "Invite your team",
      detail: "Colleagues work on matters together with Tolvo.",
      help: "Each person has an account of their own and sees the matters they are assigned to.",
      cta: "Invite",
      href: "/team",
    },
    {
      id: "client-matter",
      label: "Open your first matter",
      detail: "A contract, a dispute or a question.",
      help: "Everything Tolvo reads and writes belongs to a matter.",
      cta: "Open a matter",
      href: "/matters",
    },
  ],
};

export const checklist = query({
  args: { organizationId: v.string() },
  handler: async (ctx, { organizationId }) => {
    const firm = await findOrg(ctx, "orgAdmin", organizationId);
    if (!firm || firm.isPersonal) return null;
    const items = await Promise.all(
      STEPS[firm.edition].map(async (step) => {
        const skipped = firm.setupSkipped?.includes(step.id) ?? false;
        return { ...step, done: await isDone(ctx, firm, step.id), skipped };
      }),
    );
    return { complete: items.every((item) => item.done || item.skipped), items };
  },
});

async function isDone(ctx: QueryCtx, firm: Doc<"organizations">, step: Step["id"]): Promise<boolean> {
  const organizationId = firm._id;
  switch (step) {
    case "profile":
      return Boolean(firm.primaryState) && (await findPrimaryOffice(ctx, organizationId)) !== undefined;
    case "letterhead":
      return (await findLetterhead(ctx, organizationId)) !== null;
    case "playbook": {
      const playbook = await ctx.db
        .query("playbooks")
        .withIndex("by_org", (q) => q.eq("organizationId", organizationId))
        .first();
      return Boolean(playbook?.markdown);
    }
    case "team": {
      if ((await activeMembers(ctx, organizationId)).length > 1) return true;
      const invites = await ctx.db
        .query("teamInvites")
        .withIndex("by_org", (q) => q.eq("organizationId", organizationId))
        .collect();
      return invites.some((invite) => invite.status === "pending");
    }
    case "client-matter": {
      const matters = ctx.db
        .query("projects")
        .withIndex("by_org_status", (q) => q.eq("organizationId", organizationId));
      return (await matters.filter((q) => q.neq(q.field("status"), "draft")).first()) !== null;
    }
    case "company-documents": {
      const { companyPartyId } = firm;
      if (!companyPartyId) return false;
      const library = ctx.db.query("documents").withIndex("by_client", (q) => q.eq("clientPartyId", companyPartyId));
      return (await library.first()) !== null;
    }
  }
}

export const setItemSkipped = mutation({
  args: { organizationId: v.id("organizations"), itemId: v.string(), skipped: v.boolean() },
  handler: async (ctx, { organizationId, itemId, skipped }) => {
    const firm = await requireOrg(ctx, "orgAdmin", organizationId);
    const others = (firm.setupSkipped ?? []).filter((id) => id !== itemId);
    await ctx.db.patch(organizationId, { setupSkipped: skipped ? [...others, itemId] : others });
  },
});
