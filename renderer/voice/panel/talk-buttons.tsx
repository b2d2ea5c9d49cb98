/*
 * Two switches side by side, one for listening without a key and one for reading aloud. Neither
 * keeps a state of its own: a click sends an event or changes a setting, and the new state comes
 * back through the hooks and redraws the button. Both glyphs of a button stay in the same grid
 * cell, and only their opacity changes, so the swap can fade without moving anything.
 */
import { Mic } from "lucide-react";
import type { ReactNode } from "react";
import { SquareButton } from "../../kit";
import { useVoiceShortcut } from "../talk-shortcut";
import { useVoiceAllowed } from "../voice-access";
import { setVoiceMuted, useReadAloudOn } from "../voice-switches";
import { useWakeWordMissing } from "../wake-missing";
import { useWakeWordEnabled } from "../wake-switch";
import { SpeakerGlyph } from "./speaker-glyph";
import { toggleVoiceConversation } from "./voice-bar";

/** Listening without a key, and reading aloud, where somebody uses the voice at all. */
export function TalkToTolvoButton() {
  const isAllowed = useVoiceAllowed();
  const isListening = useWakeWordEnabled();
  // Also the value a click hands to `setVoiceMuted`: reading on means mute now, reading off means
  // unmute.
  const isReading = useReadAloudOn();
  // Changes only the label, and only while listening is off; the click sends its event just the
  // same.
  const isMissing = useWakeWordMissing();
  const { label } = useVoiceShortcut();
  // Stands below all the hooks, since React needs the same hooks in the same order at each render,
  // allowed or not.
  if (!isAllowed) return null;
  return (
    <span className="flex flex-none gap-1.5">
      <SquareButton
        size="sm"
        label={
          isListening
            ? `Hey Tolvo is listening. Click to stop (holding ${label} still works)`
            : isMissing
              ? `Hey Tolvo is off: it isn’t installed on this computer. Hold ${label} to talk`
              : `Hey Tolvo is off. Click to listen (or hold ${label} to talk)`
        }
        active={isListening}
        stops
        onClick={toggleVoiceConversation}
      >
        <GlyphSwap second={isListening} a={<Mic className="icon" />} b={<StopGlyph />} />
      </SquareButton>
      <SquareButton
        size="sm"
        label={isReading ? "Read aloud is on. Click to turn it off" : "Read aloud is off. Click to turn it on"}
        active={isReading}
        onClick={() => setVoiceMuted(isReading)}
      >
        <GlyphSwap second={!isReading} a={<SpeakerGlyph on />} b={<SpeakerGlyph on={false} />} />
      </SquareButton>
    </span>
  );
}

/** One glyph turns into the other in its place. */
const GlyphSwap = ({ second, a, b }: { second: boolean; a: ReactNode; b: ReactNode }) => (
  <span
    aria-hidden="true"
    className="grid place-items-center *:col-start-1 *:row-start-1 *:transition-opacity *:duration-150"
  >
    <span className={`grid ${second ? "opacity-0" : ""}`}>{a}</span>
    <span className={`grid ${second ? "" : "opacity-0"}`}>{b}</span>
  </span>
);

/**
 * The hover colour works only inside an ancestor with the `group` class.
 */
const StopGlyph = () => (
  <svg aria-hidden="true" viewBox="0 0 24 24" className="size-[18px] fill-danger group-hover:fill-on-action">
    <rect x="6" y="6" width="12" height="12" rx="2" />
  </svg>
);
