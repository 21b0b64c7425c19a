import type { InfiniteData, QueryClient } from "@tanstack/react-query";
import { ungatingKeys } from "#core/api/operations/eligibility-batches.ts";
import type {
  ChunkResult,
  EligibilityBatchDetail,
  EligibilityBatchPage,
} from "#core/api/records/eligibility.ts";
import { amendAnswer, storeAnswer } from "#ui/hooks/use-write.ts";
import { countByEligibility, eligibilityStateOf } from "../vocabulary.ts";

/** Adds a chunk's results to a bulk check, so the check matches what the service would return. */
export function withAnswers(batch: EligibilityBatchDetail, answer: ChunkResult): EligibilityBatchDetail {
  const answers = new Map(answer.items.map(({ fresh: _, ...item }) => [item.asin, item]));
  const items = batch.items.map((item) => ({ ...item, ...answers.get(item.asin) }));
  const { all: _, ...counts } = countByEligibility(items, eligibilityStateOf);
  return { ...batch, items, counts, checked: answer.batch.checked };
}

/** Updates the cached bulk check, because refetching a long check after every chunk would be slow. */
export function writeBatch(cache: QueryClient, batch: EligibilityBatchDetail): void {
  storeAnswer(cache, ungatingKeys.batch(batch.id), batch);
  const { items: _, ...summary } = batch;
  amendAnswer<InfiniteData<EligibilityBatchPage>>(cache, ungatingKeys.batches, (history) => ({
    ...history,
    pages: history.pages.map((page) => ({
      ...page,
      items: page.items.map((listed) => (listed.id === batch.id ? summary : listed)),
    })),
  }));
}
