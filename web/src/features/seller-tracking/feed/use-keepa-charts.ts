import { type QueryClient, type QueryKey, useQuery } from "@tanstack/react-query";
import { endpoints, qk } from "#core/api/endpoints.ts";
import { readStorage, writeStorage } from "#core/page/storage.ts";
import { createStore } from "#core/page/store.ts";
import { DAY_MS } from "#shared/durations.ts";

const STORAGE_KEY = "zq-feed-keepa-charts";

export const CHART_SIZE = { width: 480, height: 220 };

/** Whether the user has turned the charts on in this window. This choice applies even if it can't be stored. */
const chartPreference = createStore<boolean | null>(null);

export const useFeedKeepaCharts = () => chartPreference.use() ?? readStorage(STORAGE_KEY) === "on";

export function setFeedKeepaCharts(isOn: boolean): void {
  writeStorage(STORAGE_KEY, isOn ? "on" : "off");
  chartPreference.set(isOn);
}

/** Creates a URL for the image, and revokes it when the cache entry no longer uses it. */
function createImageUrl(image: Blob, queryClient: QueryClient, queryKey: QueryKey): string {
  const queryCache = queryClient.getQueryCache();
  const cachedQuery = queryCache.find({ queryKey });
  if (!cachedQuery) return "";
  const imageUrl = URL.createObjectURL(image);
  const unsubscribe = queryCache.subscribe(({ type, query }) => {
    if (query !== cachedQuery) return;
    const { data, fetchStatus } = cachedQuery.state;
    const isInUse = type !== "removed" && (data === imageUrl || fetchStatus !== "idle");
    if (isInUse) return;
    URL.revokeObjectURL(imageUrl);
    unsubscribe();
  });
  return imageUrl;
}

export const useKeepaGraphImage = (asin: string, enabled: boolean) =>
  useQuery({
    queryKey: qk.keepaGraph(asin, CHART_SIZE),
    queryFn: async ({ client, queryKey }) =>
      createImageUrl((await endpoints.keepaGraph(asin, CHART_SIZE)).blob, client, queryKey),
    enabled,
    staleTime: DAY_MS,
    gcTime: DAY_MS,
    retry: false,
    retryOnMount: false,
    meta: { hasCost: true },
  });
