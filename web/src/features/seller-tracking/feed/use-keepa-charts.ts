import { type QueryClient, type QueryKey, useQuery } from "@tanstack/react-query";
import { endpoints, qk } from "#core/api/endpoints.ts";
import { readStorage, writeStorage } from "#core/page/storage.ts";
import { createStore } from "#core/page/store.ts";
import { DAY_MS } from "#shared/durations.ts";

const STORAGE_KEY = "zq-feed-keepa-charts";

export const CHART_SIZE = { width: 480, height: 220 };

/** Whether the user has turned the charts on in this window. This choice applies even if it can't be stored. */
const chosen = createStore<boolean | null>(null);

export const useFeedKeepaCharts = () => chosen.use() ?? readStorage(STORAGE_KEY) === "on";

export function setFeedKeepaCharts(isOn: boolean): void {
  writeStorage(STORAGE_KEY, isOn ? "on" : "off");
  chosen.set(isOn);
}

/** Creates a URL for the image, and revokes it when the cache entry no longer uses it. */
function addressFor(picture: Blob, cache: QueryClient, queryKey: QueryKey): string {
  const entries = cache.getQueryCache();
  const entry = entries.find({ queryKey });
  if (!entry) return "";
  const address = URL.createObjectURL(picture);
  const stop = entries.subscribe(({ type, query }) => {
    if (query !== entry) return;
    if (type !== "removed" && (entry.state.data === address || entry.state.fetchStatus !== "idle")) return;
    URL.revokeObjectURL(address);
    stop();
  });
  return address;
}

export const useKeepaGraphImage = (asin: string, enabled: boolean) =>
  useQuery({
    queryKey: qk.keepaGraph(asin, CHART_SIZE),
    queryFn: async ({ client, queryKey }) =>
      addressFor((await endpoints.keepaGraph(asin, CHART_SIZE)).blob, client, queryKey),
    enabled,
    staleTime: DAY_MS,
    gcTime: DAY_MS,
    retry: false,
    retryOnMount: false,
    meta: { costs: true },
  });
