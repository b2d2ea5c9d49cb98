import { builtServices, type ServiceAddresses } from "../../../shared/service-addresses";

declare global {
  /** Set by the preload script of a development build. */
  var tolvoServices: ServiceAddresses | undefined;
}

const NONE: ServiceAddresses = { backend: "", gateway: "", web: "", storage: "" };

/** Where the page finds the outside services. */
export const services: ServiceAddresses = builtServices ?? globalThis.tolvoServices ?? NONE;
