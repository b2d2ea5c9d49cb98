import { ConvexHttpClient } from "convex/browser";
import { services } from "./endpoints";
import { backendResilientFetch } from "./network";

/**
 * A client for one job at the backend. Set the access token on it (`getFreshAccessToken`) before the first call;
 * without one, call nothing and answer as signed out.
 */
export function newBackendClient(): ConvexHttpClient {
  return new ConvexHttpClient(services.backend, {
    skipConvexDeploymentUrlCheck: true,
    logger: false,
    fetch: backendResilientFetch(),
  });
}
