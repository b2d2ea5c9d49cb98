import { stateCodeFor } from "./courts/forums";

/** Kinds of matter and the state whose periods are known; elsewhere a lawyer puts the deadline on the calendar. */
const COMPUTED_TYPES = ["pi", "criminal"];
const COMPUTED_STATE = "FL";

export const isComputedType = (matterType: string | undefined): boolean =>
  matterType !== undefined && COMPUTED_TYPES.includes(matterType);

export const isComputedState = (jurisdiction: string | undefined): boolean =>
  stateCodeFor(jurisdiction) === COMPUTED_STATE;
