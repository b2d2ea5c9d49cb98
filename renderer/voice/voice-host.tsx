import { useEffect, useState } from "react";
import { reportError } from "../kit";
import { keepEarlyPresses } from "./early-presses";
import { useVoiceAllowed } from "./voice-access";

type Voice = typeof import("./voice-conversation");

/** Talking with Tolvo, wherever the user is. Where it is switched off or not allowed, nothing listens or is loaded. */
export function VoiceHost() {
  const isAllowed = useVoiceAllowed();
  const [voice, setVoice] = useState<Voice>();
  const isAwaited = isAllowed && !voice;
  useEffect(() => {
    if (!isAwaited) return;
    import("./voice-conversation").then(setVoice, (error) => reportError("voice-load", error));
    return keepEarlyPresses();
  }, [isAwaited]);
  return isAllowed && voice ? <voice.VoiceConversation /> : null;
}
