/**
 * Where and with which key the crash-report service takes single events; nothing when the build was given no usable
 * address, which reads `https://KEY@HOST/PROJECT`. The bootstrap shares it, so it leans on nothing.
 */
export function crashEndpoint(reportsTo: string, client: string): { url: string; auth: string } | undefined {
  if (!URL.canParse(reportsTo)) return undefined;
  const { protocol, username, host, pathname } = new URL(reportsTo);
  const [, prefix = "", project] = /^(.*)\/(\d+)\/*$/.exec(pathname) ?? [];
  if (protocol !== "https:" || !username || !project) return undefined;
  return {
    url: `https://${host}${prefix}/api/${project}/store/`,
    auth: `Sentry sentry_version=7, sentry_client=${client}, sentry_key=${username}`,
  };
}
