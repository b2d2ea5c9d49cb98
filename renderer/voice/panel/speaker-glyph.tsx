/** The loudspeaker sign: whether Tolvo is heard or muted. */
import { Volume2, VolumeX } from "lucide-react";

export function SpeakerGlyph({ on }: { on: boolean }) {
  const Glyph = on ? Volume2 : VolumeX;
  return <Glyph aria-hidden="true" className="icon" />;
}
