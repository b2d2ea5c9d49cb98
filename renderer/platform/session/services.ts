/** Where the window finds the outside services: the backend, the gateway, the web site and the storage. */
import { builtServices, type ServiceAddresses } from "../../../shared/service-addresses";

declare global {
  /** Set by the preload script of a development build. */
  var tolvoServices: ServiceAddresses | undefined;
}

const NONE: ServiceAddresses = { backend: "", gateway: "", web: "", storage: "" };

export const services: ServiceAddresses = builtServices ?? globalThis.tolvoServices ?? NONE;
