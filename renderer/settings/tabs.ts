/** The tabs of the settings. Links carry the ids: `/settings?tab=profile` leads to the instructions. */
export const TABS = [
  { id: "account", label: "My Profile" },
  { id: "profile", label: "Instructions" },
  { id: "firm", label: "Firm" },
  { id: "appearance", label: "Appearance" },
  { id: "voice", label: "Voice" },
  { id: "notifications", label: "Notifications" },
  { id: "updates", label: "Updates" },
  { id: "security", label: "Security" },
  { id: "referrals", label: "Referrals" },
] as const;

export type TabId = (typeof TABS)[number]["id"];

export const firstTab = (params: URLSearchParams): TabId =>
  TABS.find(({ id }) => id === params.get("tab"))?.id ?? "account";
