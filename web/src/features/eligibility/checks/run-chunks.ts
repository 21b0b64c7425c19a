import { isApiError, newIdempotencyKey } from "#core/api/client.ts";
import { ungatingApi } from "#core/api/operations/eligibility-batches.ts";
import type { ChunkResult } from "#core/api/records/eligibility.ts";
import { failureText } from "#ui/status/failure-toasts.ts";
import { chunkList } from "./pacing.ts";

interface RunEnd {
  phase: "done" | "stopped";
  note?: string;
  needsConnection?: boolean;
}

/** Checks products with Amazon, one chunk after another. Stops at the first error, without trying again. */
export async function runChunks(
  batchId: string,
  asins: string[],
  shouldStop: () => boolean,
  onAnswer: (answer: ChunkResult) => void,
): Promise<RunEnd> {
  const runKey = newIdempotencyKey();
  try {
    for (const [n, chunk] of chunkList(asins).entries()) {
      if (shouldStop())
        return { phase: "stopped", note: "Stopped. Zanquill didn't send the rest to Amazon." };
      const answer = await ungatingApi.checkChunk(batchId, chunk, `${runKey}-c${n}`);
      onAnswer(answer);
      if (!answer.amazon_connected)
        return { phase: "stopped", note: answer.reason || "Amazon isn't connected" };
    }
    return { phase: "done" };
  } catch (error) {
    const needsConnection = isApiError(error) && error.status === 424;
    const message = failureText(error, "The check failed").replace(/\.\s*$/, "");
    const advice = needsConnection
      ? "Zanquill checked nothing; connect your Amazon seller account, then continue."
      : "Zanquill didn't retry; continue when you're ready.";
    return { phase: "stopped", note: `${message}. ${advice}`, needsConnection };
  }
}
