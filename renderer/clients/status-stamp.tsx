/** The stamp for a client's status: active, prospect or inactive. A client without one counts as active. */
import { Stamp, type StampTone } from "../kit";
import type { Client } from "./page/client-facts";

export const CLIENT_STATUS_TONE: Record<string, StampTone> = { active: "green", prospect: "gold", inactive: "slate" };

export function StatusStamp({ client }: { client: Client }) {
  const status = client.clientStatus ?? "active";
  return <Stamp tone={CLIENT_STATUS_TONE[status] ?? "slate"}>{status}</Stamp>;
}
