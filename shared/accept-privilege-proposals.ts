/** Whether a proposed privilege can be accepted together with others: a "maybe" needs a person's own call. */
export const canAcceptTogether = ({ privilegeFlag }: { privilegeFlag?: string }): boolean => privilegeFlag !== "maybe";
