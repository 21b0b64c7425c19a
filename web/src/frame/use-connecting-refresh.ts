import { useQueryClient } from "@tanstack/react-query";
import { useEffect, useRef } from "react";
import type { DataMode } from "#core/api/data-mode.ts";
import { qk } from "#core/api/endpoints.ts";

const CONNECTING_REFRESH_MS = 5000;

/** The user's record tells how far the connection has come, and ends the wait, whichever page is open. */
export function useConnectingRefresh(mode: DataMode | null): void {
  const cache = useQueryClient();
  const before = useRef(mode);
  useEffect(() => {
    const hasConnected = before.current === "connecting" && mode === "live";
    before.current = mode;
    // What was read without Amazon would still count as fresh.
    if (hasConnected)
      void cache.invalidateQueries({ predicate: ({ meta }) => !meta?.costs }, { cancelRefetch: false });
    if (mode !== "connecting") return;

    const refresh = (queryKey: readonly unknown[]) =>
      cache.invalidateQueries({ queryKey }, { cancelRefetch: false });
    const timer = setInterval(() => [qk.me, qk.spapiCheck].map(refresh), CONNECTING_REFRESH_MS);
    return () => clearInterval(timer);
  }, [mode, cache]);
}
