/*
 * Shows the stored voice shortcut and lets the user record, check and store another. The row has
 * three faces: a running recording comes first, then a pending shortcut, then the saved one.
 * useKeys hands each counted key event to afterPress; a result with "held" keeps the recording
 * going, one with "recorded" becomes pending, and either of the other outcomes ends the recording.
 * Nothing is stored until Save or Reset goes through writeVoiceShortcut, and the voice shortcut
 * stays paused as long as a recording runs.
 */
import { useEffect, useState } from "react";
import { KeyCaps, PlainButton, PrimaryButton, SecondaryButton, SettingRow, useLatest, usePassing } from "../../kit";
import {
  defaultShortcut,
  formatShortcut,
  pauseVoiceShortcut,
  readVoiceShortcut,
  reservedBy,
  shortcutKeys,
  type VoiceShortcut,
  writeVoiceShortcut,
} from "../../voice/talk-shortcut";
import { afterPress, alsoDoes, NOTHING_HELD, type Recording, recordingHint, warningText } from "./judge-pressed-keys";

const SAVED_MS = 2500;

/** The keys that are held to talk with Tolvo. */
export function ShortcutRow() {
  // The function itself is passed, so storage is read once, on mount. Later changes reach this
  // state only through store.
  const [saved, setSaved] = useState(readVoiceShortcut);
  const [pending, setPending] = useState<VoiceShortcut>();
  const [recording, setRecording] = useState<Recording>();
  const [isNews, setIsNews] = usePassing<boolean>(SAVED_MS);
  useKeys(recording, (next) => {
    if ("held" in next) return setRecording(next);
    // A result with neither "held" nor "recorded" sets nothing here, so the row falls back to the
    // saved keys.
    if ("recorded" in next) setPending(next.recorded);
    setRecording(undefined);
  });

  // Save passes the result to setIsNews, so a failed write leaves the pending keys in place and
  // shows no "Saved" line.
  const store = (shortcut: VoiceShortcut) => {
    // What could not be stored goes on waiting: nobody listens for it.
    if (!writeVoiceShortcut(shortcut)) return false;
    setSaved(shortcut);
    setPending(undefined);
    return true;
  };
  const drop = () => {
    setPending(undefined);
    setRecording(undefined);
  };
  const held = recording ? shortcutKeys(recording.held) : [];
  return (
    <SettingRow
      id="voice-shortcut"
      title="Talk to Tolvo shortcut"
      about="Hold it and speak. Tolvo listens while it’s held. Works while Tolvo is in front."
      control={
        recording ? (
          <>
            {held.length > 0 ? (
              <KeyCaps keys={held} />
            ) : (
              <span className="inline-flex h-9 items-center rounded-control border border-dashed border-line-field px-3 text-ui text-muted">
                Press a combination
              </span>
            )}
            <SecondaryButton size="sm" onClick={drop}>
              Cancel
            </SecondaryButton>
          </>
        ) : pending ? (
          <>
            <KeyCaps keys={shortcutKeys(pending)} />
            <PrimaryButton size="sm" onClick={() => setIsNews(store(pending))}>
              Save
            </PrimaryButton>
            <PlainButton size="sm" onClick={drop}>
              Cancel
            </PlainButton>
          </>
        ) : (
          <>
            <KeyCaps keys={shortcutKeys(saved)} />
            <SecondaryButton size="sm" onClick={() => setRecording({ held: NOTHING_HELD })}>
              Change
            </SecondaryButton>
            <PlainButton size="sm" onClick={() => store(defaultShortcut())}>
              Reset
            </PlainButton>
          </>
        )
      }
      footer={
        <div role="status" className="grid gap-1 text-ui text-muted empty:hidden">
          {recording && <p>{recordingHint(recording.held)}</p>}
          {isNews && <p>Saved — hold {formatShortcut(saved)} to talk to Tolvo.</p>}
          {pending && <PendingNote shortcut={pending} />}
          {recording?.warning && <p className="text-warning">{warningText(recording.warning)}</p>}
        </div>
      }
    />
  );
}

function PendingNote({ shortcut }: { shortcut: VoiceShortcut }) {
  // reservedBy gives the rest of a sentence that begins with "it", or something falsy when the
  // keys are free. A reserved shortcut gets only that message; the milder note on what else the
  // keys do belongs to free ones.
  const taken = reservedBy(shortcut);
  const keys = formatShortcut(shortcut);
  const also = alsoDoes(shortcut);
  if (!taken) {
    return (
      <p>
        Not saved yet — press Save to start using {keys}.
        {also && (
          <span className="text-warning">
            {" "}
            {keys} also {also} each time you talk. You may want to pick another.
          </span>
        )}
      </p>
    );
  }
  return (
    <p className="text-warning">
      macOS uses {keys} — it {taken}. The system takes it first, so Tolvo will never see it. Pick another.
    </p>
  );
}

/** While keys are recorded nothing else in the window hears them. */
function useKeys(recording: Recording | undefined, hear: (next: ReturnType<typeof afterPress>) => void): void {
  // Each press makes a new recording object. Reading it through this ref lets the effect depend on
  // isOn alone; otherwise each key would remove and add the listeners and switch the pause off and
  // on.
  const latest = useLatest({ recording, hear });
  const isOn = recording !== undefined;
  useEffect(() => {
    if (!isOn) return;
    pauseVoiceShortcut(true);
    const listen = (press: KeyboardEvent) => {
      // Capturing on the window comes before the handlers deeper in the page, so Enter, for one,
      // doesn't press the focused button. Keyup is heard here too but is left to travel on.
      if (press.type === "keydown") {
        press.preventDefault();
        press.stopImmediatePropagation();
      }
      const { recording: now, hear } = latest.current;
      // Auto-repeated keydowns are swallowed above but not counted as new presses. The check on
      // now covers an event that arrives after the recording ended and before the listeners are
      // gone.
      if (now && !press.repeat) hear(afterPress(now, press));
    };
    window.addEventListener("keydown", listen, { capture: true });
    window.addEventListener("keyup", listen, { capture: true });
    // Runs when the recording ends and also when the row unmounts, so the voice shortcut can't
    // stay paused after the settings are left.
    return () => {
      pauseVoiceShortcut(false);
      window.removeEventListener("keydown", listen, { capture: true });
      window.removeEventListener("keyup", listen, { capture: true });
    };
  }, [isOn, latest]);
}
