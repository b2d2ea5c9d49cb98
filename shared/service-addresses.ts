/**
 * Where the outside services are. A packaged build carries the addresses it was built with;
 * a development build learns them at start, because the local services listen on free ports.
 */

export type ServiceAddresses = {
  /** The sync backend: `https://NAME.convex.cloud`, or a loopback address in development. */
  backend: string;
  /** The gateway's base address, without `/v1`. Empty when the build was given none. */
  gateway: string;
  /** The product's web site. */
  web: string;
  /** Origin of the documents bucket. */
  storage: string;
};

declare const __DEVELOPMENT_BUILD__: boolean;
declare const __BUILT_SERVICES__: ServiceAddresses;

/** False only in packaged builds, where the bundler drops every branch that depends on it. */
export const isDevelopmentBuild: boolean = typeof __DEVELOPMENT_BUILD__ === "undefined" || __DEVELOPMENT_BUILD__;

/** The addresses this build was made with, or none in development. */
export const builtServices: ServiceAddresses | undefined =
  typeof __BUILT_SERVICES__ === "undefined" ? undefined : __BUILT_SERVICES__;

/** Environment variables through which a development start hands the addresses to the desktop process. */
export const SERVICE_VARIABLES: Record<keyof ServiceAddresses, string> = {
  backend: "TOLVO_BACKEND_URL",
  gateway: "TOLVO_GATEWAY_URL",
  web: "TOLVO_WEB_URL",
  storage: "TOLVO_STORAGE_URL",
};

/** The global through which the preload script of a development build hands them on to the page. */
export const SERVICES_GLOBAL = "tolvoServices";

/** The argument, followed by the addresses as JSON, that carries them from the desktop process to that script. */
export const SERVICES_ARGUMENT = "--tolvo-services=";
