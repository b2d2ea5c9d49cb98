/** What a guest of a firm's matters is told before they join it: a member opens those on whose team they are. */
export const JOINING_AS_GUEST =
  "Joining closes the matters that the firm shares with you now, until a colleague puts you on their team.";
