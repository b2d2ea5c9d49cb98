/** Posts to the gateway's research routes, with the user's token and the name of this build. */
import type { GatewayAnswer } from "../../../shared/legal/sources/citation-transport";
import { type ResilientOptions, resilientFetch } from "../../account/network";
import {
  CLIENT_UPDATE_REQUIRED_STATUS,
  type ClientUpdateRequired,
  parseClientUpdateRequiredBody,
} from "../../agent/gateway/update-required";

export type GatewayPost = ReturnType<typeof createGatewayPost>;

export function createGatewayPost(gateway: {
  /** Throws when this build has no gateway. */
  modelBase: () => string;
  clientHeader: () => string;
  onClientUpdateRequired: (answer: ClientUpdateRequired) => void;
  network?: ResilientOptions;
}) {
  /** Throws only when the network fails for good. Research changes nothing, so it may be sent again. */
  return async (
    route: string,
    accessToken: string,
    payload: unknown,
    { idempotent = true }: { idempotent?: boolean } = {},
  ): Promise<GatewayAnswer> => {
    const request = {
      method: "POST",
      headers: {
        "content-type": "application/json",
        authorization: `Bearer ${accessToken}`,
        "x-tolvo-client": gateway.clientHeader(),
      },
      body: JSON.stringify(payload),
    };
    const response = await resilientFetch(gateway.modelBase() + route, request, { ...gateway.network, idempotent });
    const body = await response.text();
    if (response.status === CLIENT_UPDATE_REQUIRED_STATUS) {
      gateway.onClientUpdateRequired(parseClientUpdateRequiredBody(body));
    }
    return { status: response.status, ok: response.ok, body };
  };
}
