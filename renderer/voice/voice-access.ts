import { useQuery } from "convex/react";
import { api as backend } from "../../backend/_generated/api";
import { useVoiceEnabled } from "./voice-switches";

/** Whether the account allows talking with Tolvo, and the user wants it on this computer. */
export function useVoiceAllowed(): boolean {
  const access = useQuery(backend.voiceGate.myVoiceAccess, {});
  return useVoiceEnabled() && access?.conversation === true;
}
