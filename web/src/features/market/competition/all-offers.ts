import { needsConnection } from "#core/api/api-error.ts";
import { keepaErrorText } from "#core/api/keepa-errors.ts";
import type { KeepaOffer } from "#core/api/records/keepa.ts";
import { toNumberOrNull } from "#shared/format.ts";

export type AllOffersState =
  | { step: "idle" | "estimating" | "loading" }
  | { step: "confirm"; tokens: number }
  | { step: "done"; offers: KeepaOffer[]; note?: string | null }
  | { step: "error"; message: string; unavailable: boolean };

/** Returns how many offers to request. Keepa returns them in multiples of ten, from 20 to 100. */
export const offersLimit = (total?: number | null) =>
  Math.min(100, Math.ceil(Math.max(20, total ?? 0) / 10) * 10);

const getSortPrice = ({ total_price }: KeepaOffer) => toNumberOrNull(total_price) ?? Number.MAX_VALUE;

/** Returns the live offers for new products, cheapest first. Offers without a price come last. */
export const getLiveNewOffers = (offers: readonly KeepaOffer[]) =>
  offers
    .filter(({ is_live, condition }) => is_live && condition?.toLowerCase() === "new")
    .sort((a, b) => getSortPrice(a) - getSortPrice(b));

export function toErrorState(error: unknown): AllOffersState {
  const unavailable = needsConnection(error);
  return { step: "error", unavailable, message: (unavailable && error.reason) || keepaErrorText(error) };
}
