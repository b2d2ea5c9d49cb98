/** The addresses of the pages for matters, clients and the company, and which of them need access to the whole firm. */
import { type AreaPage, lazyPart } from "../platform/pages";

/**
 * The second argument has to be the name under which the module exports the screen, which can
 * differ from the constant here, as with ClientWebsitesScreen.
 */
const ClientDetailScreen = lazyPart(() => import("./client-screens"), "ClientDetailScreen");
const CompanyScreen = lazyPart(() => import("./client-screens"), "CompanyScreen");
/**
 * Serves two paths below, and only the one under `/clients` carries a `partyId`.
 */
const WebsitesScreen = lazyPart(() => import("./client-screens"), "ClientWebsitesScreen");

/**
 * The list of matters is the one page without `needsWholeFirm`; a new page is open in the same way
 * unless it says so.
 */
export const clientPages: readonly AreaPage[] = [
  {
    path: "/matters",
    Page: lazyPart(() => import("./matters/matters-screen"), "MattersList"),
    found: { label: "Matters", icon: "briefcase", words: "cases" },
  },
  {
    path: "/clients",
    Page: lazyPart(() => import("./directory/clients-screen"), "ClientsScreen"),
    found: { label: "Clients", icon: "clients" },
    needsWholeFirm: true,
  },
  { path: "/clients/:partyId", Page: ClientDetailScreen, needsWholeFirm: true },
  { path: "/clients/:partyId/websites", Page: WebsitesScreen, needsWholeFirm: true },
  { path: "/company", Page: CompanyScreen, needsWholeFirm: true },
  { path: "/company/websites", Page: WebsitesScreen, needsWholeFirm: true },
];
