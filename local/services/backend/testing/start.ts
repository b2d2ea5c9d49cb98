/** Starts backends on new folders for one test after the other, with clients that end with them. */
import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { ConvexClient, ConvexHttpClient } from "convex/browser";
import { makeFunctionReference } from "convex/server";
import { vi } from "vitest";
import { WebSocket } from "ws";
import { type Backend, type BackendOptions, startBackend } from "../index";
import type { VerifyToken } from "../tokens";
import { modules, schema } from "./notebook";

const stops: (() => Promise<unknown>)[] = [];

export async function stopAll(): Promise<void> {
  for (const stop of stops.splice(0).reverse()) await stop();
}

/** Waits for what a live connection brings, with patience for a busy machine. */
export const eventually = <Result>(check: () => Result | Promise<Result>) => vi.waitFor(check, { interval: 10 });

export const newFolder = () => mkdtempSync(join(tmpdir(), "tolvo-backend-"));

let ahead = 0;
const now = () => Date.now() + ahead;

export function tokenFor(subject: string, lifeSeconds = 3600): string {
  const iat = Math.floor(now() / 1000);
  const part = (value: object) => Buffer.from(JSON.stringify(value)).toString("base64url");
  return `${part({ alg: "none" })}.${part({ sub: subject, iat, exp: iat + lifeSeconds })}.`;
}

const verifyToken: VerifyToken = async (token) => {
  const [, payload] = token.split(".");
  if (!payload) return "invalid";
  const { sub, exp } = JSON.parse(Buffer.from(payload, "base64url").toString());
  return exp * 1000 <= now() ? "expired" : { subject: sub, exp };
};

export async function start(options: Partial<BackendOptions> = {}): Promise<Backend> {
  const moveClock = (byMs: number) => {
    ahead += byMs;
  };
  const common = { data: newFolder(), verifyToken, now, moveClock, modules, schema };
  const backend = await startBackend({ ...common, ...options });
  stops.push(backend.stop);
  return backend;
}

export function connect({ url }: Pick<Backend, "url">): ConvexClient {
  const client = new ConvexClient(url, { webSocketConstructor: WebSocket as never, logger: false });
  stops.push(() => client.close());
  return client;
}

export const callOnce = ({ url }: Pick<Backend, "url">, auth?: string) =>
  new ConvexHttpClient(url, { logger: false, auth });

export const query = (name: string) => makeFunctionReference<"query">(`notes:${name}`);
export const mutation = (name: string) => makeFunctionReference<"mutation">(`notes:${name}`);
export const action = (name: string) => makeFunctionReference<"action">(`notes:${name}`);
