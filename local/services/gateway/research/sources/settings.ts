/** Which outside sources research may ask in a local start: none, unless somebody has switched them on. */

/** What a person has switched on. Each request tells somebody outside what a lawyer is working on. */
export type SourceSettings = {
  lawToken?: string;
  searchUrl?: string;
  /** A small web on this machine that answers for every name ending in ".example", for trying things. */
  ownWeb?: string;
  /** Where answers are kept. */
  folder?: string;
};

export function sourceSettings(variables: Record<string, string | undefined>): SourceSettings {
  const { TOLVO_LAW_TOKEN: lawToken, TOLVO_SEARCH_URL: searchUrl, TOLVO_TRY_WEB: ownWeb } = variables;
  // Unit tests start the services too, on a machine that may have a developer's settings.
  if (variables.VITEST) return {};
  return { ...(lawToken && { lawToken }), ...(searchUrl && { searchUrl }), ...(ownWeb && { ownWeb }) };
}
