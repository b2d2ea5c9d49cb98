/*
 * Shows a toggle for reading aloud, drawn from a Convex access query and two local switches. A
 * click mutes when reading is on and unmutes when it is off.
 */
import { useQuery } from "convex/react";
import { Volume2, VolumeX } from "lucide-react";
import { api as backend } from "../../backend/_generated/api";
import { SquareButton } from "../kit";
import { setVoiceMuted, useReadAloudOn, useVoiceEnabled } from "./voice-switches";

/** Switches reading aloud on and off, where somebody uses the voice at all. */
export function TalkToTolvoButton() {
  const access = useQuery(backend.voiceGate.myVoiceAccess, {});
  const isEnabled = useVoiceEnabled();
  const isReading = useReadAloudOn();
  // The query gives undefined while it loads, so nothing is drawn until access is known.
  if (!isEnabled || !access?.conversation) return null;
  const Glyph = isReading ? Volume2 : VolumeX;
  return (
    <SquareButton
      label={isReading ? "Read aloud is on. Click to turn it off" : "Read aloud is off. Click to turn it on"}
      active={isReading}
      onClick={() => setVoiceMuted(isReading)}
    >
      <Glyph aria-hidden="true" className="icon" />
    </SquareButton>
  );
}
