/** What the window's page may load and whom it may talk to. */
import { isDevelopmentBuild, type ServiceAddresses } from "../../shared/service-addresses";

export type PolicySources = Pick<ServiceAddresses, "backend" | "storage" | "web"> & {
  /** Where the page opens its voice connection. */
  gatewaySocket?: string | undefined;
};

/** Only a page from the build tool's own server needs what the first argument allows. */
export function cspFor(isFromBuildTool: boolean, sources: PolicySources): string {
  const bucket = originOf(sources.storage);
  const socket = /^wss?:\/\/[^/]+$/.test(sources.gatewaySocket ?? "") ? sources.gatewaySocket : "";
  const connect = [...backendSources(sources.backend), bucket, originOf(sources.web), socket];
  return [
    directive("default-src 'self'"),
    directive("script-src 'self' blob:", isFromBuildTool && "'unsafe-inline' 'unsafe-eval'"),
    // The screens set inline styles.
    directive("style-src 'self' 'unsafe-inline'"),
    directive("font-src 'self' data:"),
    // Pages of documents are drawn from memory.
    directive("img-src 'self' data: blob:"),
    directive("frame-src 'self' blob:"),
    // Recordings play straight from the bucket, which answers the player's byte ranges.
    directive("media-src 'self' blob:", bucket),
    // The PDF library sometimes wraps its worker as a blob.
    directive("worker-src 'self' blob:"),
    directive("object-src 'none'"),
    directive("connect-src 'self' blob:", ...connect, isFromBuildTool && "ws://localhost:* http://localhost:*"),
    directive("base-uri 'self'"),
    directive("form-action 'self'"),
  ].join("; ");
}

const directive = (...parts: (string | false | undefined)[]): string => parts.filter(Boolean).join(" ");

function backendSources(backend: string): string[] {
  const local = localOrigin(backend);
  if (local) return [local, local.replace(/^http/, "ws")];
  if (!URL.canParse(backend)) return [];
  const host = new URL(backend).hostname.toLowerCase();
  return [`https://${host}`, `wss://${host}`, `https://${host.replace(/\.convex\.cloud$/, ".convex.site")}`];
}

function originOf(address: string): string {
  const local = localOrigin(address);
  if (local) return local;
  return URL.canParse(address) ? `https://${new URL(address).host}` : "";
}

/** The exact origin of a service on this machine, which a packaged build does not know. */
function localOrigin(address: string): string {
  if (!isDevelopmentBuild || !URL.canParse(address)) return "";
  const { hostname, origin } = new URL(address);
  return hostname === "localhost" ? origin : "";
}
