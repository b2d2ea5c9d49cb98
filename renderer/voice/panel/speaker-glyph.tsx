import { Volume2, VolumeX } from "lucide-react";

/** Whether Tolvo is heard. */
export function SpeakerGlyph({ on }: { on: boolean }) {
  const Glyph = on ? Volume2 : VolumeX;
  return <Glyph aria-hidden="true" className="icon" />;
}
