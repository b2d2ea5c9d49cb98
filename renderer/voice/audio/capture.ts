/** Opens the microphone and hands on what it hears, piece by piece. */
import { floatToPcm, MICROPHONE_RATE } from "./pcm";

export type CaptureOptions = {
  sampleRate?: number;
  /** Exactly this microphone; the system's own choice without one. */
  deviceId?: string;
  onAudio: (pcm: Uint8Array) => void;
  /** Hears of failures that no call can throw: while it listens, and while it stops. */
  onError?: (error: unknown) => void;
  requestMicrophone?: (constraints: MediaStreamConstraints) => Promise<MediaStream>;
  createContext?: (sampleRate: number) => AudioContext;
};

export type MicrophoneCapture = {
  readonly isCapturing: boolean;
  readonly sampleRate: number;
  /** Throws what the platform refuses with. Stopped meanwhile, it ends quietly with the microphone released. */
  start: () => Promise<void>;
  stop: () => Promise<void>;
};

const SCRIPT_PROCESSOR_BUFFER_SIZE = 4096;

/** Runs on the sound thread, which sees nothing of this file. */
const PROCESSOR = `
class TolvoPcmProcessor extends AudioWorkletProcessor {
  process([input]) {
    const channel = input && input[0];
    if (channel && channel.length > 0) {
      const copy = new Float32Array(channel);
      this.port.postMessage(copy, [copy.buffer]);
    }
    return true;
  }
}
registerProcessor("tolvo-pcm", TolvoPcmProcessor);`;

/** One opening of the microphone: what it holds is let go at its end, even what arrives only after that. */
type Opening = { isCapturing: boolean; isOver: boolean; releases: (() => unknown)[]; opened: Promise<void> };

export function createMicrophoneCapture(options: CaptureOptions): MicrophoneCapture {
  const {
    sampleRate = MICROPHONE_RATE,
    requestMicrophone = (constraints) => navigator.mediaDevices.getUserMedia(constraints),
    createContext = (rate) => new AudioContext({ sampleRate: rate }),
  } = options;
  let current: Opening | undefined;

  const open = async (own: Opening) => {
    const stream = await requestMicrophone({
      audio: {
        channelCount: 1,
        echoCancellation: true,
        noiseSuppression: true,
        autoGainControl: true,
        ...(options.deviceId && { deviceId: { exact: options.deviceId } }),
      },
    });
    own.releases.push(() => {
      for (const track of stream.getTracks()) track.stop();
    });
    if (own.isOver) return;
    for (const track of stream.getTracks()) {
      // Somebody has pulled its plug, or taken back the right to listen.
      track.addEventListener("ended", () => {
        if (own.isCapturing) options.onError?.(new Error("The microphone was disconnected."));
      });
    }

    const context = createContext(sampleRate);
    own.releases.push(() => (context.state === "closed" ? undefined : context.close()));
    const source = context.createMediaStreamSource(stream);
    own.releases.push(() => source.disconnect());
    const stage = await createStage(context, own, (samples) => {
      if (own.isCapturing) options.onAudio(floatToPcm(samples));
    });
    own.releases.push(() => stage.disconnect());
    if (own.isOver) return;

    // Sound is drawn through the stage only while it leads to the speakers; nobody may hear it there.
    const silence = context.createGain();
    silence.gain.value = 0;
    own.releases.push(() => silence.disconnect());
    source.connect(stage).connect(silence).connect(context.destination);
    if (context.state === "suspended") context.resume().catch(() => {});
    own.isCapturing = true;
  };

  /** The microphone is closed when this returns; what else there is may take a moment. */
  const release = async (own: Opening) => {
    own.isOver = true;
    own.isCapturing = false;
    await Promise.all(
      own.releases.splice(0).map(async (letGo) => {
        try {
          await letGo();
        } catch (error) {
          options.onError?.(error);
        }
      }),
    );
  };

  return {
    get isCapturing() {
      return current?.isCapturing ?? false;
    },
    sampleRate,
    start() {
      if (current) return current.opened;
      const own: Opening = { isCapturing: false, isOver: false, releases: [], opened: Promise.resolve() };
      current = own;
      own.opened = open(own).then(
        () => (own.isOver ? release(own) : undefined),
        async (error) => {
          if (current === own) current = undefined;
          const wasStopped = own.isOver;
          await release(own);
          if (!wasStopped) throw error;
        },
      );
      return own.opened;
    },
    async stop() {
      const own = current;
      current = undefined;
      if (own) await release(own);
    },
  };
}

async function createStage(
  context: AudioContext,
  own: Opening,
  onSamples: (samples: Float32Array) => void,
): Promise<AudioNode> {
  try {
    const address = URL.createObjectURL(new Blob([PROCESSOR], { type: "text/javascript" }));
    own.releases.push(() => URL.revokeObjectURL(address));
    await context.audioWorklet.addModule(address);
    const stage = new AudioWorkletNode(context, "tolvo-pcm");
    stage.port.onmessage = ({ data }) => onSamples(data);
    return stage;
  } catch {
    // An older way, on the page's own thread, for platforms without the first.
    const stage = context.createScriptProcessor(SCRIPT_PROCESSOR_BUFFER_SIZE, 1, 1);
    stage.onaudioprocess = ({ inputBuffer }) => onSamples(new Float32Array(inputBuffer.getChannelData(0)));
    return stage;
  }
}
