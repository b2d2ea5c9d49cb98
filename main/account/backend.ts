/** How the desktop process calls the backend: as the signed-in person, with a client for each job. */
import { ConvexHttpClient } from "convex/browser";
import { getFreshAccessToken } from ".";
import { services } from "./endpoints";
import { backendResilientFetch } from "./network";

/** A client without a token. Almost every job wants `withBackend` instead. */
export function newBackendClient(): ConvexHttpClient {
  return new ConvexHttpClient(services.backend, {
    skipConvexDeploymentUrlCheck: true,
    logger: false,
    fetch: backendResilientFetch(),
  });
}

/**
 * Runs a job as the signed-in person, or gives nothing when there is none: the caller then answers as signed out.
 * A token that the backend refuses is renewed once, and the job starts again. It was refused before anything ran,
 * so a job should make its first change in its first call.
 */
export async function withBackend<T>(
  job: (client: ConvexHttpClient) => Promise<T>,
  getToken: typeof getFreshAccessToken = getFreshAccessToken,
): Promise<T | undefined> {
  const token = await getToken();
  if (!token) return undefined;
  const client = newBackendClient();
  client.setAuth(token);
  try {
    return await job(client);
  } catch (error) {
    if (!isRefusedToken(error)) throw error;
    const renewed = await getToken(undefined, { force: true });
    if (!renewed || renewed === token) throw error;
    client.setAuth(renewed);
    return job(client);
  }
}

function isRefusedToken(error: unknown): boolean {
  return error instanceof Error && /InvalidAuthHeader|Token expired/.test(error.message);
}
