import { useEffect, useState } from "react";
import { usePlatform } from "../../platform/platform";
import { takeUpTurns } from "./running-turns";
import { useTurnWriters } from "./turn-writers";

/** Writes down the turns of this window for as long as somebody is signed in, whichever screen is open. */
export function TurnHost() {
  const platform = usePlatform();
  const [agent] = useState(() => platform.agent); // Made anew with every change of the address, and always the same.
  const writers = useTurnWriters();
  useEffect(() => takeUpTurns(agent, writers), [agent, writers]);
  return null;
}
