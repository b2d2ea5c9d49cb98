import { type AreaPage, lazyPart } from "../platform/pages";

const ClientDetailScreen = lazyPart(() => import("./client-screens"), "ClientDetailScreen");
const CompanyScreen = lazyPart(() => import("./client-screens"), "CompanyScreen");

export const clientPages: readonly AreaPage[] = [
  { path: "/matters", Page: lazyPart(() => import("./matters/matters-screen"), "MattersList") },
  { path: "/clients", Page: lazyPart(() => import("./client-screens"), "ClientsScreen") },
  { path: "/clients/:partyId", Page: ClientDetailScreen },
  { path: "/clients/:partyId/websites", Page: ClientDetailScreen },
  { path: "/company", Page: CompanyScreen },
  { path: "/company/websites", Page: CompanyScreen },
];
