/** Where releases are found and who signs them, settled when the application is built. */
declare const __RELEASES__: { downloads: string; site: string; publishers: string[] };
const releases = typeof __RELEASES__ === "undefined" ? { downloads: "", site: "", publishers: [] } : __RELEASES__;

/** The download server's address, without a slash at its end. Empty in builds that are not released. */
export const DOWNLOADS_URL: string = releases.downloads;
/** The product's web site, likewise. */
export const SITE_URL: string = releases.site;
/** An installer that none of these has signed is never opened. */
export const PUBLISHER_NAMES: string[] = releases.publishers;
