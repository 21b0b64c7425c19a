import { listingsApi } from "#core/api/operations/listings.ts";
import type { ListingSubmission, OfferPayload } from "#core/api/records/listings.ts";
import { parseServerTime } from "#ui/format.ts";
import type { LostSubmit } from "./lifecycle.ts";

/** How far this computer's clock may be ahead of the service's. */
const CLOCK_SLACK_MS = 5 * 60_000;
const PAGE_SIZE = 100;

export const isSameBody = (body: OfferPayload, other: Record<string, unknown> | null) =>
  Object.entries(body).every(([name, value]) => JSON.stringify(value) === JSON.stringify(other?.[name]));

/** The submission that a lost submit became, if it reached the service. */
export async function traceSubmit({ body, sentAt }: LostSubmit): Promise<ListingSubmission | undefined> {
  const isSince = (time: string | null) => parseServerTime(time ?? "") >= sentAt - CLOCK_SLACK_MS;
  for (let offset = 0; ; offset += PAGE_SIZE) {
    const { items } = await listingsApi.submissions({ sku: body.sku, limit: PAGE_SIZE, offset });
    const sent = items.find(
      ({ submitted_at, payload }) => isSince(submitted_at) && isSameBody(body, payload),
    );
    if (sent || items.length < PAGE_SIZE || !items.some(({ updated_at }) => isSince(updated_at))) return sent;
  }
}
