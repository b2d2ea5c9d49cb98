/** How the firm's conflict checks are chosen and stamped by their outcome. */
import type { StampTone } from "../../kit/page";

export const STATUS_OPTIONS = [
  { id: "all", label: "All" },
  { id: "pending", label: "Pending" },
  { id: "escalated", label: "Escalated" },
  { id: "cleared", label: "Cleared" },
  { id: "waived", label: "Waived" },
  { id: "declined", label: "Declined" },
] as const;

export const STATUS_TONE: Partial<Record<string, StampTone>> = {
  pending: "bronze",
  escalated: "gold",
  cleared: "green",
  waived: "slate",
  declined: "red",
};
