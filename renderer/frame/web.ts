import { services } from "./session/services";

/** Opens a page of the product's web site, or an address with a scheme, in the system's browser. */
export function openWeb(path: string): void {
  window.open(webAddress(path), "_blank", "noopener,noreferrer");
}

export function webAddress(path: string, site = services.web): string {
  if (/^[a-z][a-z\d+.-]*:/i.test(path)) return path;
  return `${site.replace(/\/+$/, "")}/${path.replace(/^\/+/, "")}`;
}
