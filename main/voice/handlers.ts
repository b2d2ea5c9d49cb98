/** Connects the window's voice with the gateway, and in development builds with a log. */
import { app } from "electron";
import { channels } from "../../bridge/channels";
import { getFreshAccessToken } from "../account";
import { modelBase } from "../account/endpoints";
import { handle, listen } from "../shell/channels";
import { createVoiceLog } from "./log-without-words";
import { createVoice } from "./voice";

export function registerVoiceHandlers(): void {
  if (!app.isPackaged) {
    // Words are kept only when the variable is exactly "1"; with any other value the log gets
    // lengths.
    const keepsWords = process.env.TOLVO_VOICE_LOG_WORDS === "1";
    listen(channels.voice.log, createVoiceLog(app.getPath("logs"), { keepsWords }));
  }
  // Token and address go in as functions, not values, so each request asks for them again and a
  // renewed token is picked up.
  const voice = createVoice({ getAccessToken: getFreshAccessToken, modelBase });
  handle(channels.voice.getSessionPass, voice.sessionPass);
  handle(channels.voice.speak, voice.speak);
}
