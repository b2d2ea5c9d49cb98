/** Where pages of the public web may be fetched from: never this machine, its network, or anything reserved. */
import { lookup } from "node:dns/promises";
import { BlockList, isIP } from "node:net";

/** What a request connects to, already resolved: a name asked for twice may answer something else the second time. */
export type Place = { address: string; port: number; isOwnWeb?: boolean };
export type FindPlace = (url: URL) => Promise<Place>;

export class RefusedAddress extends Error {}

const RESERVED = listOf("ipv4", [
  ["0.0.0.0", 8],
  ["10.0.0.0", 8],
  ["100.64.0.0", 10],
  ["127.0.0.0", 8],
  ["169.254.0.0", 16],
  ["172.16.0.0", 12],
  ["192.0.0.0", 24],
  ["192.0.2.0", 24],
  ["192.88.99.0", 24],
  ["192.168.0.0", 16],
  ["198.18.0.0", 15],
  ["198.51.100.0", 24],
  ["203.0.113.0", 24],
  ["224.0.0.0", 3],
]);
/** Everything public lies in here; what wraps an IPv4 address (mapped, translated) lies outside or is left out below. */
const GLOBAL_V6 = listOf("ipv6", [["2000::", 3]]);
const RESERVED_V6 = listOf("ipv6", [
  ["2001::", 23],
  ["2001:db8::", 32],
  ["2002::", 16],
  ["3fff::", 20],
]);

export function isPublicAddress(address: string): boolean {
  const version = isIP(address);
  if (version === 4) return !RESERVED.check(address, "ipv4");
  return version === 6 && GLOBAL_V6.check(address, "ipv6") && !RESERVED_V6.check(address, "ipv6");
}

/**
 * Returns the only way to the web. `ownWeb` is the address of a small web on this machine, for trying things: it
 * answers for every name that ends in ".example", and such names lead nowhere else.
 */
export function createFindPlace(ownWeb?: string): FindPlace {
  return async (url) => {
    if (url.protocol !== "http:" && url.protocol !== "https:") {
      throw new RefusedAddress("Only pages of the web can be read.");
    }
    if (ownWeb && url.hostname.endsWith(".example")) {
      const { port } = new URL(ownWeb);
      return { address: "localhost", port: Number(port), isOwnWeb: true };
    }
    const host = url.hostname.replace(/^\[|\]$/g, "");
    const found = isIP(host) ? [host] : (await lookup(host, { all: true })).map(({ address }) => address);
    // One private address among several is enough: which of them is taken would be up to chance.
    if (found[0] === undefined || !found.every(isPublicAddress)) {
      throw new RefusedAddress("This address doesn't lie in the public web.");
    }
    return { address: found[0], port: Number(url.port) || (url.protocol === "https:" ? 443 : 80) };
  };
}

function listOf(family: "ipv4" | "ipv6", nets: [string, number][]): BlockList {
  const list = new BlockList();
  for (const [net, prefix] of nets) list.addSubnet(net, prefix, family);
  return list;
}
