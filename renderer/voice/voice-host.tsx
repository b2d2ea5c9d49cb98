import { useEffect } from "react";
import { lazyPart } from "../platform/pages";
import { keepEarlyPresses } from "./early-presses";
import { useVoiceAllowed } from "./voice-access";

const VoiceConversation = lazyPart(() => import("./voice-conversation"), "VoiceConversation", EarlyPresses);

/** Talking with Tolvo, wherever the user is. Where it is switched off or not allowed, nothing listens or is loaded. */
export const VoiceHost = () => (useVoiceAllowed() ? <VoiceConversation /> : null);

function EarlyPresses() {
  useEffect(keepEarlyPresses, []);
  return null;
}
