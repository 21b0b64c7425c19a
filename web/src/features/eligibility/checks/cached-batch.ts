import type { InfiniteData, QueryClient } from "@tanstack/react-query";
import { ungatingKeys } from "#core/api/operations/eligibility-batches.ts";
import type {
  ChunkResult,
  EligibilityBatchDetail,
  EligibilityBatchPage,
} from "#core/api/records/eligibility.ts";
import { patchQueryData, replaceQueryData } from "#ui/hooks/use-write.ts";
import { countByEligibility, eligibilityStateOf } from "../vocabulary.ts";

/** Adds a chunk's results to a bulk check, so the check matches what the service would return. */
export function addResults(batch: EligibilityBatchDetail, response: ChunkResult): EligibilityBatchDetail {
  const resultByAsin = new Map(response.items.map(({ fresh: _, ...item }) => [item.asin, item]));
  const items = batch.items.map((item) => ({ ...item, ...resultByAsin.get(item.asin) }));
  const { all: _, ...counts } = countByEligibility(items, eligibilityStateOf);
  return { ...batch, items, counts, checked: response.batch.checked };
}

/** Updates the cached bulk check, because refetching a long check after every chunk would be slow. */
export function updateCachedBatch(queryClient: QueryClient, batch: EligibilityBatchDetail): void {
  replaceQueryData(queryClient, ungatingKeys.batch(batch.id), batch);
  const { items: _, ...summary } = batch;
  patchQueryData<InfiniteData<EligibilityBatchPage>>(queryClient, ungatingKeys.batches, (history) => ({
    ...history,
    pages: history.pages.map((page) => ({
      ...page,
      items: page.items.map((cachedBatch) => (cachedBatch.id === batch.id ? summary : cachedBatch)),
    })),
  }));
}
