/** How loud the chosen microphone hears, as long as the test runs; another device is heard at once. */
import { useEffect, useState } from "react";
import { errName, reportCaught, useLatest } from "../../kit";

/**
 * Serves as fftSize, which must be a power of two, as the buffer length and as the divisor of the
 * mean; the three have to agree.
 */
const SAMPLES = 1024;
/** Speech at an ordinary distance fills the meter. */
const GAIN = 4;
/**
 * Applied once per drawn frame: a peak of 1 falls to about 0.5 after 138 frames, a little over two
 * seconds at 60 frames a second.
 */
const PEAK_DECAY = 0.995;
const SILENT = { level: 0, peak: 0 };

const report = (reason: string) => reportCaught("voice-settings-meter", reason);

export function useMicrophoneTest(deviceId: string | undefined, onRefused: () => void) {
  const [isRunning, setIsRunning] = useState(false);
  const [sound, setSound] = useState(SILENT);
  const refused = useLatest(onRefused);
  useEffect(() => {
    if (!isRunning) return;
    let isOver = false;
    let stop = () => {};
    const listen = async () => {
      // With exact, a missing device makes the request fail instead of quietly falling back on
      // another microphone.
      const audio = deviceId ? { deviceId: { exact: deviceId } } : true;
      const stream = await navigator.mediaDevices.getUserMedia({ audio });
      const end = () => {
        for (const track of stream.getTracks()) track.stop();
      };
      // The test may have ended while permission was awaited. The cleanup then called the empty
      // stop, so the stream has to be ended here or the microphone stays open.
      if (isOver) return end();
      stop = meter(stream, setSound, end);
    };
    listen().catch((error) => {
      report(errName(error));
      // A failure that comes after the cleanup is reported but doesn't touch the state of a newer
      // run.
      if (isOver) return;
      refused.current();
      setIsRunning(false);
    });
    return () => {
      isOver = true;
      stop();
      setSound(SILENT);
    };
  }, [isRunning, deviceId, refused]);
  return { isRunning, setIsRunning, ...sound };
}

function meter(stream: MediaStream, show: (sound: typeof SILENT) => void, end: () => void): () => void {
  const context = new AudioContext();
  const analyser = new AnalyserNode(context, { fftSize: SAMPLES });
  context.createMediaStreamSource(stream).connect(analyser);
  const samples = new Float32Array(SAMPLES);
  let peak = 0;
  const draw = () => {
    analyser.getFloatTimeDomainData(samples);
    // The root mean square times GAIN, capped at 1: 0.1 gives a level of 0.4, and 0.25 or more
    // fills the meter.
    const level = Math.min(1, GAIN * Math.sqrt(samples.reduce((sum, sample) => sum + sample * sample, 0) / SAMPLES));
    peak = Math.max(level, peak * PEAK_DECAY);
    show({ level, peak });
    frame = requestAnimationFrame(draw);
  };
  let frame = requestAnimationFrame(draw);
  return () => {
    cancelAnimationFrame(frame);
    // Closing the context doesn't stop the tracks, so the microphone is released separately.
    end();
    context.close().catch((error) => report(`close:${errName(error)}`));
  };
}
