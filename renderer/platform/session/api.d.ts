import type { Api } from "../../../bridge/channels";

declare global {
  /** The window's only road to the desktop process; the preload script puts it there before the page starts. */
  var api: Api;
}
