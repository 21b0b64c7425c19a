/*
 * Sends products to a saved batch in chunks of 25 and sums up the outcome as an end state with a
 * note for the user. Each answer reaches the caller's callback before the next request starts, so
 * answers received before a stop or an error aren't lost.
 */
import { isApiError, newIdempotencyKey } from "#core/api/client.ts";
import { ungatingApi } from "#core/api/operations/eligibility-batches.ts";
import type { ChunkResult } from "#core/api/records/eligibility.ts";
import { getServiceMessage } from "#ui/status/failure-toasts.ts";
import { chunkList } from "./pacing.ts";

interface RunResult {
  phase: "done" | "stopped";
  note?: string;
  needsConnection?: boolean;
}

/** Checks products with Amazon, one chunk after another. Stops at the first error, without trying again. */
export async function runChunks(
  batchId: string,
  asins: string[],
  shouldStop: () => boolean,
  onResponse: (response: ChunkResult) => void,
): Promise<RunResult> {
  // The chunk's index tells the requests of one run apart: 60 products make chunks of 25, 25 and
  // 10, with the suffixes `-c0`, `-c1` and `-c2`.
  const runKey = newIdempotencyKey();
  try {
    for (const [n, chunk] of chunkList(asins).entries()) {
      // Asked only between requests, so a chunk that is already on its way is still finished and
      // reported.
      if (shouldStop())
        return { phase: "stopped", note: "Stopped. Zanquill didn't send the rest to Amazon." };
      const response = await ungatingApi.checkChunk(batchId, chunk, `${runKey}-c${n}`);
      onResponse(response);
      if (!response.amazon_connected)
        return { phase: "stopped", note: response.reason || "Amazon isn't connected" };
    }
    return { phase: "done" };
  } catch (error) {
    const needsConnection = isApiError(error) && error.status === 424;
    // The final period goes because the note below adds its own.
    const message = getServiceMessage(error, "The check failed").replace(/\.\s*$/, "");
    const advice = needsConnection
      ? "Zanquill checked nothing; connect your Amazon seller account, then continue."
      : "Zanquill didn't retry; continue when you're ready.";
    return { phase: "stopped", note: `${message}. ${advice}`, needsConnection };
  }
}
