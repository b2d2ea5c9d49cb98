/** The addresses of the product's web site and of its support, and the way to open them in the browser. */
import { services } from "./session/services";

/** The web site's address as people write it. */
export const siteName = (): string => URL.parse(services.web)?.host ?? "";

/** Opens a page of the product's web site, or an address with a scheme, in the system's browser. */
export function openWeb(path: string): void {
  window.open(webAddress(path), "_blank", "noopener,noreferrer");
}

export function webAddress(path: string, site = services.web): string {
  if (/^[a-z][a-z\d+.-]*:/i.test(path)) return path;
  return `${site.replace(/\/+$/, "")}/${path.replace(/^\/+/, "")}`;
}

declare const __SUPPORT_EMAIL__: string;

/** Where users write for help; a build may carry another address. */
export const SUPPORT_EMAIL = typeof __SUPPORT_EMAIL__ === "undefined" ? "support@tolvo.example" : __SUPPORT_EMAIL__;
