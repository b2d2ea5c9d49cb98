import { app } from "electron";

/** The version this build counts as; a build that is not packaged has none, unless one is played. */
export function effectiveAppVersion(): string | undefined {
  return app.isPackaged ? app.getVersion() : process.env.TOLVO_FAKE_APP_VERSION?.trim() || undefined;
}

/** The value of the header `x-tolvo-client`, by which the gateway knows the build that calls it. */
export function clientHeaderValue(): string {
  return `desktop/${effectiveAppVersion() ?? "dev"} (${process.platform}; ${process.arch})`;
}
