/** The servers of this build, settled when the desktop process loads, and the address guard made from them. */
import {
  builtServices,
  isDevelopmentBuild,
  SERVICE_VARIABLES,
  type ServiceAddresses,
} from "../../shared/service-addresses";
import { createAddressGuard } from "./address-guard";

/** Where presigned addresses are signed for when the storage address names no region of its own. */
const DEFAULT_REGION = "us-east-1";

export const services: ServiceAddresses = isDevelopmentBuild
  ? { ...addressesFrom(process.env), ...builtServices }
  : (builtServices ?? { backend: "", gateway: "", web: "", storage: "" });

export const WEB_URL = withoutTrailingSlashes(services.web);

const bucket = bucketOf(services.storage);
export const DOCS_BUCKET = isDevelopmentBuild ? bucket.name : resolveDocsBucket(bucket.name);

const gatewayBase = resolveGatewayBaseUrl(services.gateway, isDevelopmentBuild);

/** Where the window opens its voice connection: the gateway's origin as a WebSocket address. */
export const GATEWAY_SOCKET_ORIGIN: string | undefined = gatewayBase
  ? new URL(gatewayBase).origin.replace(/^http/, "ws")
  : undefined;

/** Keeps the sign-ins of builds for different deployments apart. */
export const DEPLOY_SLUG = deploySlug(services.backend);

export const { assertAllowedUrl, assertAllowedPutUrl } = createAddressGuard({
  backend: services.backend,
  bucketHost: bucket.host,
  bucketRegion: bucket.region,
  local: isDevelopmentBuild
    ? { backend: loopbackOrigin(services.backend), storage: loopbackOrigin(services.storage) }
    : undefined,
});

export class GatewayNotConfiguredError extends Error {
  override name = "GatewayNotConfiguredError";
  constructor() {
    super(
      "The model gateway is not configured (MAIN_GATEWAY_BASE_URL is unset) — model, research, citation and voice calls are unavailable. " +
        `Start the application with \`npm start\`, or set ${SERVICE_VARIABLES.gateway}.`,
    );
  }
}

/** The gateway's address without `/v1`, for clients that add their own path. */
export function gatewayBaseUrl(): string {
  if (!gatewayBase) throw new GatewayNotConfiguredError();
  return gatewayBase;
}

/** The address under which every route of the gateway lies. */
export function modelBase(): string {
  return `${gatewayBaseUrl()}/v1`;
}

/** A build that pins no bucket would let file bytes go anywhere, so it does not start. */
export function resolveDocsBucket(configured: string): string {
  const name = configured.trim();
  if (!name) {
    throw new Error(
      "MAIN_TOLVO_DOCS_BUCKET is not set in this production build — refusing to start with an unpinned S3 allowlist. " +
        "Set it for `scripts/build.mjs` and build again.",
    );
  }
  if (!/^[a-z0-9][a-z0-9-]{1,61}[a-z0-9]$/.test(name)) {
    throw new Error(`MAIN_TOLVO_DOCS_BUCKET is not a valid bucket name: ${name}`);
  }
  return name;
}

export function resolveGatewayBaseUrl(configured: string, mayBeEmpty: boolean): string {
  const base = withoutTrailingSlashes(configured.trim());
  if (base || mayBeEmpty) return base;
  throw new Error(
    "MAIN_GATEWAY_BASE_URL is not set in this production build — there is no model route without it. " +
      "Set it for `scripts/build.mjs` and build again.",
  );
}

function deploySlug(backend: string): string {
  return (URL.canParse(backend) && new URL(backend).hostname.split(".")[0]) || "default";
}

/** A bucket's address is `https://NAME.s3.REGION.amazonaws.com`. */
function bucketOf(storage: string): { name: string; host: string; region: string } {
  const host = URL.canParse(storage) ? new URL(storage).host : "";
  const [name = "", region] = host.split(/\.s3[.-]|\.amazonaws\.com$/);
  return { name, host, region: region || DEFAULT_REGION };
}

function addressesFrom(environment: NodeJS.ProcessEnv): ServiceAddresses {
  const address = (service: keyof ServiceAddresses) => environment[SERVICE_VARIABLES[service]]?.trim() ?? "";
  return { backend: address("backend"), gateway: address("gateway"), web: address("web"), storage: address("storage") };
}

function loopbackOrigin(address: string): string {
  return URL.canParse(address) && new URL(address).hostname === "localhost" ? new URL(address).origin : "";
}

function withoutTrailingSlashes(address: string): string {
  return address.replace(/\/+$/, "");
}
