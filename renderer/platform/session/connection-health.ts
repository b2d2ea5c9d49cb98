/** Whether the window is connected to the backend, and when it is so again. */
import { useEffect, useState } from "react";
import { isConnected, onConnectionChange, syncClient } from "./sync-client";

export type ConnectionHealth = {
  online: boolean;
  /** Has the window been connected at least once since it loaded? */
  everConnected: boolean;
};

/** The live connection's state. Its value changes only with these two facts, not with every event of the client. */
export function useConnectionHealth(): ConnectionHealth {
  const [health, setHealth] = useState(readHealth);
  useEffect(() => {
    const update = () =>
      setHealth((shown) => {
        const next = readHealth();
        return next.online === shown.online && next.everConnected === shown.everConnected ? shown : next;
      });
    update();
    return onConnectionChange(update);
  }, []);
  return health;
}

export const isOnline = isConnected;

/** Tells each time that the connection is there again. */
export function onReconnect(tell: () => void): () => void {
  let wasOnline = isOnline();
  const stop = onConnectionChange(() => {
    const online = isOnline();
    if (online && !wasOnline) tell();
    wasOnline = online;
  });
  addEventListener("online", tell);
  return () => {
    stop();
    removeEventListener("online", tell);
  };
}

const readHealth = (): ConnectionHealth => ({
  online: isConnected(),
  everConnected: syncClient.connectionState().hasEverConnected,
});
