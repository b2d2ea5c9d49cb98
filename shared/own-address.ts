/**
 * Whether a request names the server's own address. A page elsewhere can let its name point to this machine: its
 * requests then arrive here as if they were its own, but still name its host.
 */
export function isSentTo(
  hostname: "localhost" | "127.0.0.1",
  request: { headers: { host?: string | undefined }; socket: { localPort?: number | undefined } },
): boolean {
  return request.headers.host === `${hostname}:${request.socket.localPort}`;
}
