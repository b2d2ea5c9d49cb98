/*
 * Runs a real voice conversation from one button, to try the voice apart from the application. The
 * hook owns the conversation; this component starts and stops it, passes on when the button is
 * held, and prints its state, trouble and lines. The talk button exists only while the
 * conversation is live.
 */
import { Notice, PrimaryButton, SecondaryButton } from "../kit";
import { setMicHeld } from "../voice/audio/microphone-gate";
import { useTolvoVoiceConversation } from "../voice/conversation/use-tolvo-voice-conversation";
import type { VoiceTool } from "../voice/session/tools";
import { Specimen, Wide } from "./specimen";

const TOOLS: VoiceTool[] = [
  {
    name: "count_letters",
    description: "Counts the letters of a word. Arguments: word.",
    inputSchema: { type: "object" },
    // String() lets a word that is no string be counted too: 42 becomes "42" and gives 2.
    handler: (input) => ({ letters: String((input as { word?: unknown }).word).length }),
  },
];

/** A spoken conversation without the screens around it: hold the button and talk. */
export function Talk() {
  const talk = useTolvoVoiceConversation(TOOLS);
  // Press and release both pass through here, so the microphone gate and the conversation cannot
  // disagree. The gate is set first each time.
  const hold = (isHeld: boolean) => {
    setMicHeld(isHeld);
    if (isHeld) talk.pressToTalk();
    else talk.releaseToTalk();
  };
  // One message at most: passError goes before error.
  const trouble = talk.passError?.message ?? talk.error?.message;
  return (
    <Specimen name="useTolvoVoiceConversation" use="What the voice does, and what it heard.">
      <Wide>
        <div className="flex items-center gap-3">
          {talk.live ? (
            <>
              <PrimaryButton onPointerDown={() => hold(true)} onPointerUp={() => hold(false)}>
                Hold to talk
              </PrimaryButton>
              <SecondaryButton onClick={talk.stop}>End the conversation</SecondaryButton>
            </>
          ) : (
            <PrimaryButton onClick={talk.start}>Start a conversation</PrimaryButton>
          )}
          <output aria-label="State of the conversation">{talk.state}</output>
        </div>
        {trouble && <Notice tone="bad">{trouble}</Notice>}
        <ol aria-label="What was said">
          {talk.lines.map(({ role, turnId, text, interrupted }) => (
            <li key={`${role} ${turnId}`}>
              {role === "user" ? "You" : "Tolvo"}: {text}
              {interrupted && " (cut off)"}
            </li>
          ))}
        </ol>
      </Wide>
    </Specimen>
  );
}
