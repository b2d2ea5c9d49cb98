/** A change between beta and regular builds, from the settings to the dialogs that carry it through. */
export type Channel = "beta" | "regular";
export type ChannelSwitch = { to: Channel; version: string; ready: boolean };

const SWITCH_EVENT = "tolvo:switching-channel";

/** Tells the update dialogs that the user has changed the channel, and which version that leads to. */
export function showChannelSwitch(detail: ChannelSwitch): void {
  window.dispatchEvent(new CustomEvent(SWITCH_EVENT, { detail }));
}

export function onChannelSwitch(hear: (detail: ChannelSwitch) => void): () => void {
  const listen = (event: Event) => hear((event as CustomEvent<ChannelSwitch>).detail);
  window.addEventListener(SWITCH_EVENT, listen);
  return () => window.removeEventListener(SWITCH_EVENT, listen);
}
