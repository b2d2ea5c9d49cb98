/**
 * The settings of the voice on this computer: on or off, its keys, sounds and microphone. The account only allows the
 * voice.
 */
import { useQuery } from "convex/react";
import { Check, Volume2, VolumeX } from "lucide-react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { Collapse, Paper, PlainButton, SettingRow, Subject, Switch } from "../../kit";
import { cuesEnabled, playStartCue, setCuesEnabled } from "../../voice/cues";
import {
  setVoiceEnabled,
  setVoiceMuted,
  useReadAloudChosen,
  useReadAloudOn,
  useVoiceEnabled,
} from "../../voice/voice-switches";
import { useWakeWordMissing } from "../../voice/wake-missing";
import { MicrophoneRow } from "./microphone-row";
import { ShortcutRow } from "./shortcut-row";

export function VoiceSettings() {
  // Undefined while the query loads. Until the answer arrives the switch is off and disabled, and
  // the rows below stay folded away.
  const access = useQuery(backend.voiceGate.myVoiceAccess);
  // The hook has to stand on the left of &&. On the right it would be skipped until access is
  // loaded, and React needs the same hooks in each render. Both the local switch and the account's
  // permission must be true for voice to count as on.
  const isOn = useVoiceEnabled() && access?.conversation === true;
  // This api is the global of the window, not the Convex one, which is imported as backend to keep
  // the two apart.
  const here = api.app.platform === "darwin" ? "this Mac" : "this computer";
  return (
    <>
      <Subject isLabel title="Voice">
        <Paper>
          <SettingRow
            id="use-voice"
            title="Use voice"
            about={aboutVoice(access, here)}
            control={
              <Switch
                on={isOn}
                disabled={access?.conversation !== true}
                labelledBy="use-voice"
                onChange={setVoiceEnabled}
              />
            }
          />
        </Paper>
      </Subject>
      <Collapse open={isOn} openMs={200} closeMs={200}>
        <Subject isLabel title="Listening">
          <Paper>
            <ShortcutRow />
            <MissingWakeWordRow />
          </Paper>
        </Subject>
        <Subject isLabel title="Tolvo’s voice">
          <Paper>
            <ReadAloudRow />
            <CuesRow />
          </Paper>
        </Subject>
        <Subject isLabel title="Microphone">
          <Paper>
            <MicrophoneRow />
          </Paper>
        </Subject>
      </Collapse>
      <Subject isLabel title={`What leaves ${here}`}>
        <Paper>
          <ul className="grid gap-2 p-4">
            {[
              "Audio goes to Tolvo’s speech service only while you hold the shortcut, or as you talk after “Hey Tolvo” until the conversation goes quiet.",
              `“Hey Tolvo” is recognized on ${here}; the room is never streamed while you wait.`,
              "Audio is never stored. On a chat, what you say becomes your message, with the matter’s names spelled as on file.",
            ].map((text) => (
              <li key={text} className="flex max-w-[42rem] items-start gap-3 text-pretty text-soft">
                <Check aria-hidden="true" className="icon icon-sm mt-0.5 text-success" />
                {text}
              </li>
            ))}
          </ul>
        </Paper>
      </Subject>
    </>
  );
}

/**
 * Only an explicit false counts as refused. While access is still undefined the ordinary
 * description is shown, so the row doesn't claim for a moment that voice is unavailable. A refusal
 * with a blocked message reads as a pause and carries that message; one without it reads as not
 * available for the account.
 */
function aboutVoice(access: { conversation: boolean; blocked?: { message: string } } | undefined, here: string) {
  if (access?.conversation === false) {
    return access.blocked ? `Voice is paused. ${access.blocked.message}` : "Voice isn’t available for your account.";
  }
  return `Turns on voice on ${here}: hold the shortcut to talk, or click the microphone in the header to turn on Hey Tolvo and talk hands-free. Off, Tolvo never listens and the header buttons aren’t shown.`;
}

/** Only where the phrase can't be recognized: elsewhere its switch is the microphone in the header. */
function MissingWakeWordRow() {
  // The row takes no space when the hook reports nothing missing. It offers no switch, only the
  // state and the advice to use the shortcut.
  if (!useWakeWordMissing()) return null;
  return (
    <SettingRow
      id="wake-word"
      title="Hey Tolvo"
      about="The speech model that recognizes “Hey Tolvo” isn’t installed on this computer. Hold the shortcut to talk."
      control={<span className="text-ui text-muted">Not installed</span>}
    />
  );
}

function ReadAloudRow() {
  // Two separate facts: isOn is whether replies are read now and drives the icon and the switch,
  // while isChosen is whether the user has settled it. The sentence about switching on by itself
  // is shown only as long as isChosen is false.
  const isOn = useReadAloudOn();
  const isChosen = useReadAloudChosen();
  const Glyph = isOn ? Volume2 : VolumeX;
  return (
    <SettingRow
      id="read-aloud"
      icon={<Glyph aria-hidden="true" className="icon text-muted" />}
      title="Read replies aloud"
      about={`Tolvo speaks its answers, and reads chat replies while Talk to Tolvo is on. ${isChosen ? "" : "Until you use this switch, it goes on by itself whenever you talk with Tolvo. "}Off, replies show as text only. This is the same switch as the speaker icon in the header, the talk window and the chat’s message box.`}
      control={<Switch on={isOn} labelledBy="read-aloud" onChange={(on) => setVoiceMuted(!on)} />}
    />
  );
}

function CuesRow() {
  // cuesEnabled is read once, on mount. This row keeps its own copy, so a change has to write both
  // the setting and the state, or the switch wouldn't move.
  const [isOn, setIsOn] = useState(cuesEnabled);
  const change = (on: boolean) => {
    setCuesEnabled(on);
    setIsOn(on);
    // Switching on plays the start tone as a sample; switching off is silent. The setting is
    // written first, so the tone is played with the new value already in place.
    if (on) playStartCue();
  };
  return (
    <SettingRow
      id="voice-cues"
      title="Start and stop sounds"
      about="A rising tone when Tolvo starts listening, a lower one when it stops. The start tone marks the moment what you say is captured."
      control={
        <>
          {isOn && (
            <PlainButton size="sm" onClick={playStartCue}>
              Play
            </PlainButton>
          )}
          <Switch on={isOn} labelledBy="voice-cues" onChange={change} />
        </>
      }
    />
  );
}
