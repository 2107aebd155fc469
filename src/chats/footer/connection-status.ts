import { useEffect, useState } from "react";
import { ulmera } from "@/client/current-client";
import type { ConnectionState } from "@/client/world/world";
import { useValue } from "@/lib/store/hooks";
import { DialPhase, SyncPhase } from "@/wire/phases";

export type ConnectionKind = "syncing" | "waitingForNetwork" | "reconnectIn" | "connected";

export type ConnectionStatus = {
  readonly kind: ConnectionKind;
  /** Until the next try. */
  readonly seconds: number;
  retryNow(): void;
};

/** What the user gets to know of the connection. */
export function connectionKind(
  { sync, reconnect, nextRetryAtMs }: ConnectionState,
  isOnline: boolean,
): ConnectionKind {
  const hasLine = reconnect === DialPhase.Connected;
  // A service on this machine answers without any network.
  if (hasLine) return sync === SyncPhase.Live ? "connected" : "syncing";
  if (isOnline && reconnect === DialPhase.Waiting && nextRetryAtMs !== null) return "reconnectIn";
  // Before its first try the client says nothing of the network.
  return reconnect === DialPhase.Idle && isOnline ? "connected" : "waitingForNetwork";
}

/** Shorter troubles are over before anybody has read of them. */
const patienceMs = 700;

/** The last value that lasted; `calm` counts at once. */
export function useSteady<T>(value: T, calm: T): T {
  const [steady, setSteady] = useState(calm);
  const isCalm = value === calm;
  useEffect(() => {
    const timer = setTimeout(() => setSteady(() => value), isCalm ? 0 : patienceMs);
    return () => clearTimeout(timer);
  }, [value, isCalm]);
  return isCalm ? calm : steady;
}

const isOnlineNow = () => navigator.onLine !== false;

function useOnline(): boolean {
  const [isOnline, setOnline] = useState(isOnlineNow);
  useEffect(() => {
    const look = () => setOnline(isOnlineNow());
    for (const name of ["online", "offline"]) window.addEventListener(name, look);
    return () => {
      for (const name of ["online", "offline"]) window.removeEventListener(name, look);
    };
  }, []);
  return isOnline;
}

export function useConnectionStatus(): ConnectionStatus {
  const { stores, reconnect } = ulmera();
  const connection = useValue(stores.connection);
  const kind = useSteady(connectionKind(connection, useOnline()), "connected");
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    if (kind !== "reconnectIn") return;
    setNow(Date.now());
    const ticking = setInterval(() => setNow(Date.now()), 1000);
    return () => clearInterval(ticking);
  }, [kind]);
  const leftMs = (connection.nextRetryAtMs ?? now) - now;
  return {
    kind,
    seconds: Math.max(1, Math.ceil(leftMs / 1000)),
    retryNow: () => reconnect.retryNow(),
  };
}
