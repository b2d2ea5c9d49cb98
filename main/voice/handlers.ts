/** Answers the window's `voice` channels. */
import { app } from "electron";
import { channels } from "../../bridge/channels";
import { getFreshAccessToken } from "../account";
import { modelBase } from "../account/endpoints";
import { handle, listen } from "../shell/channels";
import { createVoiceLog } from "./log";
import { createVoice } from "./voice";

export function registerVoiceHandlers(): void {
  if (!app.isPackaged) listen(channels.voice.log, createVoiceLog(app.getPath("logs")));
  const voice = createVoice({ getAccessToken: getFreshAccessToken, modelBase });
  handle(channels.voice.getSessionPass, voice.sessionPass);
  handle(channels.voice.speak, voice.speak);
}
