/** Whether a proposed privilege can be accepted together with others: a "maybe" needs a person's own call. */
export const canAcceptTogether = (paper: { privilegeFlag?: string; privilegeState?: string }): boolean =>
  paper.privilegeState === "proposed" && paper.privilegeFlag !== "maybe";
