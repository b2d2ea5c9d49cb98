/*
 * Decides whether Today offers the interview, and supplies what the answers to that offer do.
 * Storage is read once, on the first render; after that the state decides, so an answer hides the
 * offer at once and a snooze that runs out shows only on the next mount.
 */
import { useQuery } from "convex/react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { DAY_MS } from "../../../shared/day-ms";
import type { PersonalSetupSlot } from "../../firm/setup/first-steps-card";
import { readStored, writeStored } from "../../kit";
import { useRunPersonalSetup } from "./provider";

const SNOOZE_KEY = "tolvo:setup-card-snooze";
const NEVER_KEY = "tolvo:setup-card-never";

/**
 * A stored snooze that is no number becomes NaN, which is not greater than the present, so the
 * offer is made.
 */
const isPutOff = () => readStored(NEVER_KEY) === "1" || Number(readStored(SNOOZE_KEY)) > Date.now();

/** Offers the interview on Today to whoever has no profile yet and has not put it off. */
export function usePersonalSetupSlot(): PersonalSetupSlot | undefined {
  const run = useRunPersonalSetup();
  const playbook = useQuery(backend.playbooks.getMine, {});
  const [isHidden, setIsHidden] = useState(isPutOff);
  if (isHidden || !run || !playbook || playbook.personalPlaybook) return undefined;
  const hide = (key: string, value: string) => () => {
    setIsHidden(true);
    writeStored(key, value);
  };
  return {
    onStart: () => run(),
    onLater: () => hide(SNOOZE_KEY, String(Date.now() + DAY_MS))(),
    onNever: hide(NEVER_KEY, "1"),
  };
}
