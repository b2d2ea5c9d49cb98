/** Which places on a matter's team make somebody its admin: whoever has none can neither give nor take them. */
export const runsMatter = (role: string | undefined): boolean => role === "lead_attorney" || role === "second_chair";
