/** The one way of this process to the research sources, and what it tells the backend of their answers. */
import { createCitationTransport } from "../../../shared/legal/sources/citation-transport";
import { getStoredAccessToken } from "../../account";
import { clientHeaderValue } from "../../account/app-version";
import { newBackendClient } from "../../account/backend";
import { modelBase } from "../../account/endpoints";
import { noteGatewayUpdateRequired } from "../../required-version";
import { buildTag } from "../../shell/build-info";
import { reportError } from "../../shell/report";
import { openCitationCache } from "../citation-check/verdict-files";
import { createCitationReports } from "./citation-reports";
import { createGatewayPost } from "./gateway-post";

export const researchGateway = {
  post: createGatewayPost({
    modelBase,
    clientHeader: clientHeaderValue,
    onClientUpdateRequired: noteGatewayUpdateRequired,
  }),
  getToken: getStoredAccessToken,
  reportError,
};

export const citationTransport = createCitationTransport({ ...researchGateway, getAccessToken: getStoredAccessToken });

/** What checks the citations of a matter: the sources, and the verdicts that were found before. */
export const citationDeps = (matterId: string) => ({
  transport: citationTransport,
  cache: openCitationCache(matterId),
});

export const citationReports = createCitationReports({
  getAccessToken: getStoredAccessToken,
  newBackendClient,
  buildTag,
  reportError,
});
