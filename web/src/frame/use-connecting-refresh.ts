import { useQueryClient } from "@tanstack/react-query";
import { useEffect, useRef } from "react";
import type { DataMode } from "#core/api/data-mode.ts";
import { qk } from "#core/api/endpoints.ts";

const CONNECTING_REFRESH_MS = 5000;

/** Refetches the user's record while Amazon is connecting, so that every page notices when it has connected. */
export function useConnectingRefresh(mode: DataMode | null): void {
  const queryClient = useQueryClient();
  const previousMode = useRef(mode);
  useEffect(() => {
    const hasConnected = previousMode.current === "connecting" && mode === "live";
    previousMode.current = mode;
    if (!hasConnected) return;
    // Refetch everything, because earlier responses have no Amazon data, but the cache would still treat them as fresh.
    void queryClient.invalidateQueries({ predicate: ({ meta }) => !meta?.hasCost }, { cancelRefetch: false });
  }, [mode, queryClient]);

  useEffect(() => {
    if (mode !== "connecting") return;
    const refresh = (queryKey: readonly unknown[]) =>
      queryClient.invalidateQueries({ queryKey }, { cancelRefetch: false });
    const timer = setInterval(() => [qk.me, qk.spapiCheck].map(refresh), CONNECTING_REFRESH_MS);
    return () => clearInterval(timer);
  }, [mode, queryClient]);
}
