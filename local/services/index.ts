import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { SERVICES_GLOBAL, type ServiceAddresses } from "../../shared/services";
import { startBackend } from "./backend";
import { type Clock, createClock } from "./clock";
import { startGateway } from "./gateway";
import { providerFrom } from "./gateway/provider";
import { seededPeople } from "./seed/people";
import { startStorage } from "./storage";
import { startWebSite } from "./web";

export type LocalServices = { addresses: ServiceAddresses; clock: Clock; stop: () => Promise<void> };

/** Starts the stand-ins for other people's servers. Whatever they keep lies under `data`. */
export async function startServices(options: {
  data: string;
  ports?: Partial<Record<keyof ServiceAddresses, number>>;
}): Promise<LocalServices> {
  const { data, ports = {} } = options;
  mkdirSync(data, { recursive: true });
  const clock = createClock();
  const started: { stop: () => Promise<void> }[] = [];
  const stop = async () => {
    for (const service of started.splice(0).reverse()) await service.stop();
  };
  const keep = <T extends { stop: () => Promise<void> }>(service: T): T => {
    started.push(service);
    return service;
  };

  try {
    const web = keep(await startWebSite({ data: join(data, "web"), people: seededPeople, clock, port: ports.web }));
    const gateway = keep(
      await startGateway({ verifyToken: web.verifyToken, provider: providerFrom(process.env), port: ports.gateway }),
    );
    const storage = keep(await startStorage({ data: join(data, "storage"), clock, port: ports.storage }));
    const backend = keep(
      await startBackend({
        data: join(data, "backend"),
        verifyToken: web.verifyToken,
        now: clock.now,
        moveClock: clock.move,
        port: ports.backend,
      }),
    );
    const addresses = { backend: backend.url, gateway: gateway.url, web: web.url, storage: storage.url };
    // The server functions run in this process and learn here what stands around them.
    Object.assign(globalThis, { [SERVICES_GLOBAL]: { ...addresses, storageKeys: storage.keys } });
    return { addresses, clock, stop };
  } catch (error) {
    await stop();
    throw error;
  }
}
