/** Which tabs “Firm admin” has in a law firm and in a legal department, and which of them an address opens. */
import type { EditionProfile } from "../../../shared/editions";
import type { PageTab } from "../../kit";

export type SectionId = "general" | "billing" | "playbook" | "letterhead" | "offices" | "conflicts" | "audit";

export const SECTIONS: readonly PageTab<SectionId>[] = [
  { id: "general", label: "General" },
  { id: "billing", label: "Billing" },
  { id: "playbook", label: "Playbook" },
  { id: "letterhead", label: "Letterhead" },
  { id: "offices", label: "Offices" },
  { id: "conflicts", label: "Conflicts" },
  { id: "audit", label: "Audit log", soon: true },
];

/** The costs by client have no tab: an address leads to them, where there are clients to bill. */
const BILLING_VIEW_IDS = ["usage", "clients"] as const;
export type BillingView = (typeof BILLING_VIEW_IDS)[number];

const billingView = (value: string | null) => BILLING_VIEW_IDS.find((id) => id === value);

/** Where an address opens the page. Links of earlier versions carry `tab`, and win. */
export function firstPlace(
  params: URLSearchParams,
  { surfaces }: EditionProfile,
): { section: SectionId; view: BillingView } {
  const legacy = billingView(params.get("tab"));
  const asked = SECTIONS.find(({ id, soon }) => id === params.get("section") && !soon);
  return {
    section: legacy ? "billing" : (asked?.id ?? "general"),
    view: (surfaces.clients && (legacy ?? billingView(params.get("view")))) || "usage",
  };
}

export const visibleSections = (profile: EditionProfile): readonly PageTab<SectionId>[] =>
  SECTIONS.filter(({ id }) => {
    if (id === "offices" || id === "conflicts") return profile.surfaces[id];
    return id !== "general" || profile.id === "firm";
  });

/** The chosen section, or the first there is where the edition does not have it. */
export const shownSection = (chosen: SectionId, visible: readonly PageTab<SectionId>[]): SectionId =>
  (visible.find(({ id }) => id === chosen) ?? visible[0])?.id ?? "billing";
