/** What a guest of a firm's matters is told before they join it: a member opens those on whose team they are. */
export const JOINING_AS_GUEST =
  "What the firm shares with you now closes then, until a colleague puts you on the matter’s team.";
