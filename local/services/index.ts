/** Starts all local services in their order, and fills a new data folder with the example firm. */
import { randomBytes } from "node:crypto";
import { existsSync, mkdirSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Admission } from "../../backend/usage";
import { SERVICES_GLOBAL, type ServiceAddresses } from "../../shared/service-addresses";
import type { Backend } from "./backend";
import { openDoor } from "./backend/door";
import { type Clock, createClock } from "./clock";
import { errorCode } from "./http";
import { lock } from "./lock";
import type { Storage } from "./storage";

export type LocalServices = { addresses: ServiceAddresses; clock: Clock; stop: () => Promise<void> };

/** The services can't start for a reason that whoever started them can mend; the message says how. */
export class StartError extends Error {}

/** Starts the stand-ins for other people's servers. Whatever they keep lies under `data`. */
export async function startServices(options: {
  data: string;
  ports?: Partial<Record<keyof ServiceAddresses, number>>;
  /** Starts the storage elsewhere than in this thread. */
  startStorage?: (options: { data: string; clock: Clock; port?: number }) => Promise<Storage>;
  /** Told as soon as anybody may call, which is before the backend has opened its records: until then they wait. */
  onAddresses?: (addresses: ServiceAddresses) => void;
}): Promise<LocalServices> {
  const { data, ports = {}, onAddresses } = options;
  const leaveFolder = takeFolder(data);
  const { isNew, unfinished } = prepareFolder(data);
  const clock = createClock();
  const started: { stop: () => Promise<void> }[] = [{ stop: async () => leaveFolder() }];
  const stop = async () => {
    for (const service of started.splice(0).reverse()) await service.stop();
  };
  const keep = <T extends { stop: () => Promise<void> }>(service: T): T => {
    started.push(service);
    return service;
  };

  const startStorage = options.startStorage ?? (await import("./storage")).startStorage;
  const storageStart = startStorage({ data: join(data, "storage"), clock, port: ports.storage }).then(keep);
  storageStart.catch(() => {}); // heard of below, where it is waited for
  try {
    // Loaded only now: a storage in a thread of its own comes up meanwhile.
    const [{ startWebSite }, { seededPeople }, { startGateway }, { providerFrom }, { sourceSettings }] =
      await Promise.all([
        import("./web"),
        import("./seed/people"),
        import("./gateway"),
        import("./gateway/provider"),
        import("./gateway/research/sources/settings"),
      ]);
    const door = await openDoor(ports.backend);
    keep({ stop: door.close });
    const web = keep(await startWebSite({ data: join(data, "web"), people: seededPeople, clock, port: ports.web }));
    let backendIsThere = (_backend: Backend): void => {};
    const books = new Promise<Backend>((done) => (backendIsThere = done));
    const gatewayKey = randomBytes(24).toString("base64url");
    const gateway = keep(
      await startGateway({
        verifyToken: web.verifyToken,
        serviceKey: gatewayKey,
        provider: providerFrom(process.env),
        sources: { ...sourceSettings(process.env), folder: join(data, "research") },
        billing: {
          admit: async (call) => (await books).runInternal("usage:admit", call) as Promise<Admission>,
          record: async (account, units) =>
            void (await (await books).runInternal("usage:record", { ...account, units })),
        },
        port: ports.gateway,
      }),
    );
    // Loaded now, because the storage takes a moment longer.
    const { startBackend } = await import("./backend");
    const storage = await storageStart;
    const addresses = { backend: door.url, gateway: gateway.url, web: web.url, storage: storage.url };
    // The server functions run in this process, some of them at once, and learn here what stands around them.
    Object.assign(globalThis, { [SERVICES_GLOBAL]: { ...addresses, storageKeys: storage.keys, gatewayKey } });
    // Into a new firm nobody may look before all of it is there.
    if (!isNew) onAddresses?.(addresses);
    const backend = keep(
      await startBackend({
        data: join(data, "backend"),
        verifyToken: web.verifyToken,
        now: clock.now,
        moveClock: clock.move,
        door,
      }),
    );
    backendIsThere(backend);
    web.openAccountPages(backend.url);
    const { createDropBox } = await import("./web/file-request-page");
    web.openDropBox(createDropBox(backend, storage.objects));
    if (isNew) {
      const { seedFirm } = await import("./seed");
      await seedFirm({ backend, objects: storage.objects, now: clock.now() });
      onAddresses?.(addresses);
    }
    rmSync(unfinished, { force: true });
    return { addresses, clock, stop };
  } catch (error) {
    await storageStart.catch(() => {});
    await stop();
    throw readable(error, data);
  }
}

function readable(error: unknown, data: string): unknown {
  const problem = startProblem(error, data);
  return problem ? new StartError(problem, { cause: error }) : error;
}

function startProblem(error: unknown, data: string): string | undefined {
  const code = errorCode(error);
  if (code === "EADDRINUSE") {
    const { port } = error as { port?: number };
    return `Port ${port} is taken by another program. End that program, or choose another port.`;
  }
  if (code === "ENOSPC" || code === "SQLITE_FULL") return `The disk that holds ${data} is full. Free some space.`;
  if (code === "SQLITE_BUSY") return `Another start keeps its records in ${data}. End it, or start on another folder.`;
  return error instanceof Error && error.cause ? startProblem(error.cause, data) : undefined;
}

/** Every start clears away what an earlier one left unfinished, so it must be the only one on its folder. */
function takeFolder(data: string): () => void {
  mkdirSync(data, { recursive: true });
  try {
    return lock(join(data, "in-use.lock"));
  } catch (error) {
    throw readable(error, data);
  }
}

/** A first start that was cut off leaves half a firm: the mark tells the next one to begin again. */
function prepareFolder(data: string): { isNew: boolean; unfinished: string } {
  const unfinished = join(data, "first-start-unfinished");
  if (existsSync(unfinished)) {
    for (const part of ["backend", "storage"]) rmSync(join(data, part), { recursive: true, force: true });
  }
  const isNew = !existsSync(join(data, "backend"));
  if (isNew) writeFileSync(unfinished, "");
  return { isNew, unfinished };
}
