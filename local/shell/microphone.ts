/** What a test's microphone hears: a sound file in the window's data folder, silence until there is one. */
import { wavOf } from "../wav";

/** In the folder of the window's data: what a browser without a display hears each time its microphone opens. */
export const MICROPHONE_FILE = "microphone.wav";
export const SILENCE = wavOf(Buffer.alloc(9600), 48_000);
