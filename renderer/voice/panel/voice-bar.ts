/** What the spoken conversation shows at this moment, for whichever header is on screen. */
import { useEffect } from "react";
import { createValueStore } from "../../kit/value-store";
import type { VoiceLine } from "../conversation/lines";

export type VoiceBarView = {
  label: string;
  /** The microphone takes the user's words now. */
  hot: boolean;
  lines: readonly VoiceLine[];
  open: boolean;
  problem: { text: string; close: () => void } | undefined;
  /** The words show where the user writes. */
  inChat: boolean;
};

/** Switches listening without a key on and off. */
export const VOICE_CONVERSATION_EVENT = "tolvo:voice-conversation";
export const toggleVoiceConversation = (): void => void window.dispatchEvent(new Event(VOICE_CONVERSATION_EVENT));

const view = createValueStore<VoiceBarView | undefined>(undefined);
const hosts = createValueStore(0);

export const publishVoiceBar = view.set;

/** Its caller shows the view, so that nothing else has to. */
export function useVoiceBar(): VoiceBarView | undefined {
  useEffect(() => {
    hosts.set(hosts.get() + 1);
    return () => hosts.set(hosts.get() - 1);
  }, []);
  return view.use();
}

export const useBarHosted = (): boolean => hosts.use() > 0;
