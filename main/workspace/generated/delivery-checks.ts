import type { DeliveryCheck } from "./delivery-gate";

/** In the order in which they look at a paper, and in which their findings are shown. */
export const DELIVERY_CHECKS: readonly DeliveryCheck[] = [];
