/** The kinds of court system that a matter can be in. */
export const COURT_SYSTEMS = [
  { id: "none", label: "None yet" },
  { id: "state", label: "State" },
  { id: "federal", label: "Federal" },
  { id: "arbitration", label: "Arbitration" },
] as const;
