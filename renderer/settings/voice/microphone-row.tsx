/*
 * Lets the user choose a microphone and see its level. On mount it asks for permission first and
 * then lists the devices, and it reads the list again whenever devices are plugged in or out. The
 * chosen id is kept both in state, which feeds the test, and in storage through
 * writeVoiceDeviceId. A refusal, whether from the permission request or from the test, ends in the
 * same warning.
 */
import { useEffect, useState } from "react";
import { PrimaryButton, SecondaryButton, Select, SettingRow, SteadyLabel } from "../../kit";
import {
  listAudioInputs,
  primeMicrophonePermission,
  readVoiceDeviceId,
  writeVoiceDeviceId,
} from "../../voice/audio/microphone-choice";
import { useMicrophoneTest } from "./use-microphone-test";

type Inputs = Awaited<ReturnType<typeof listAudioInputs>>;

/** Which microphone Tolvo listens to, and whether it hears anything. It shows only while the voice is on. */
export function MicrophoneRow() {
  // Undefined stands for the system default. The stored id is read once, when the row mounts.
  const [deviceId, setDeviceId] = useState(readVoiceDeviceId);
  const [inputs, setInputs] = useState<Inputs>([]);
  // The test can set this but nothing in the row clears it after the first permission answer,
  // which is why the warning tells the user to reopen the screen.
  const [isRefused, setIsRefused] = useState(false);
  const test = useMicrophoneTest(deviceId, () => setIsRefused(true));
  const refresh = () => listAudioInputs().then(setInputs);

  useEffect(() => {
    // Permission and device list may arrive after the row is gone, and this flag keeps such late
    // answers from setting state.
    let isCurrent = true;
    const read = async () => {
      const found = await listAudioInputs();
      if (isCurrent) setInputs(found);
    };
    // Devices have names only for whoever may listen to them.
    void primeMicrophonePermission().then((isGranted) => {
      // The list is read even after a refusal, so the row still shows whatever devices can be
      // listed.
      if (isCurrent) setIsRefused(!isGranted);
      return read();
    });
    // Where navigator.mediaDevices is missing, the optional call skips the listener instead of
    // throwing.
    navigator.mediaDevices?.addEventListener("devicechange", read);
    return () => {
      isCurrent = false;
      // Must be the same function that was added, or the listener would outlive the row. That is
      // why read is a constant inside the effect.
      navigator.mediaDevices?.removeEventListener("devicechange", read);
    };
  }, []);

  const isMac = api.app.platform === "darwin";
  // The order matters: the button picks index 1 while the test runs and index 0 otherwise.
  const labels = ["Test microphone", "Stop test"];
  // The system default comes first under an empty value, so it can be chosen even while the list
  // is empty.
  const options = [
    { value: "", label: "System default" },
    ...inputs.map((input) => ({ value: input.deviceId, label: input.label })),
  ];
  return (
    <SettingRow
      id="voice-input"
      top
      title="Input device"
      about={`Which microphone Tolvo listens to. If your ${isMac ? "Mac" : "computer"} has a loopback or aggregate audio device, the system default often isn’t your microphone. Pick it here and check the meter moves when you speak.`}
      control={
        <Select
          aria-label="Microphone"
          className="w-64"
          value={deviceId ?? ""}
          options={options}
          onChange={(chosen) => {
            // The select's empty value is turned back into undefined, both in storage and in
            // state. Writing only one of them would let the test and the stored choice drift
            // apart.
            writeVoiceDeviceId(chosen || undefined);
            setDeviceId(chosen || undefined);
          }}
        />
      }
      footer={
        <div className="grid gap-2.5">
          <div className="flex items-center justify-between">
            <span className="text-ui font-medium">Input level</span>
            {test.isRunning && (
              <span role="status" className="inline-flex items-center gap-1.5 text-small text-muted">
                <span aria-hidden="true" className="size-2 rounded-full bg-danger" />
                Listening
              </span>
            )}
          </div>
          <div aria-hidden="true" className="relative h-1.5 overflow-hidden rounded-full bg-sunken">
            <div
              className="absolute inset-y-0 left-0 bg-action-line transition-[width] duration-200"
              style={{ width: percent(test.peak) }}
            />
            <div className="absolute inset-y-0 left-0 bg-action" style={{ width: percent(test.level) }} />
          </div>
          <div className="flex gap-2">
            <PrimaryButton size="sm" onClick={() => test.setIsRunning(!test.isRunning)}>
              <SteadyLabel show={labels[test.isRunning ? 1 : 0] ?? ""} labels={labels} />
            </PrimaryButton>
            <SecondaryButton size="sm" onClick={refresh}>
              Refresh list
            </SecondaryButton>
          </div>
          {isRefused && (
            <p role="alert" className="text-ui text-warning">
              {isMac
                ? "Tolvo doesn’t have microphone access. Grant it in System Settings → Privacy & Security → Microphone, then reopen this screen."
                : "Tolvo doesn’t have microphone access. Grant it in your system’s privacy settings, then reopen this screen."}
            </p>
          )}
        </div>
      }
    />
  );
}

/**
 * Takes a share from 0 to 1 and gives a CSS width: 0.426 becomes "43%". It does not clamp, so a
 * share above 1 gives more than 100%, which the meter's hidden overflow cuts off.
 */
const percent = (share: number): string => `${Math.round(share * 100)}%`;
