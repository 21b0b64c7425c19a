/*
 * Finds the Buy Box for the form's ASIN, fetches it from Amazon when none is stored, and copies
 * its price into the form on request. The stored record is read by one of two hooks, depending on
 * the layout, and both report the same shape. A missing record triggers one automatic fetch per
 * ASIN, which fills in no price. Only `applyPrice` and `fetch` change the form.
 */
import { useState } from "react";
import { toast } from "sonner";
import type { BuyBoxRecord } from "#core/api/records/listings.ts";
import { formatDateTime, joinWithDots, toNumberOrNull } from "#shared/format.ts";
import { useLatestCallback } from "#ui/hooks/use-latest-callback.ts";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { operationLabel } from "../../amazon-names.ts";
import { isNotFoundError } from "../../data/listing-errors.ts";
import { listingsMutations, useListingsMutation } from "../../data/mutations.ts";
import { useCatalogItem, useStoredBuyBox } from "../../data/queries.ts";
import { ageText, listingSourceLabel, moneyText } from "../../parts/format.ts";
import type { OfferFlow } from "../use-offer-draft.ts";
import { useOncePerAsin } from "./use-once-per-asin.ts";

interface BuyBoxResult {
  record: BuyBoxRecord;
  /** Whether the record was just fetched from Amazon. If not, it was stored earlier. */
  isFetched: boolean;
}

/**
 * Returns the Buy Box to show for an ASIN, and whether the service has none stored. `fetchedRecord` is the record that
 * this form has fetched from Amazon.
 */
type BuyBoxHook = (
  asin: string | null,
  fetchedRecord: BuyBoxRecord | undefined,
) => { result: BuyBoxResult | null; isMissing: boolean };

/**
 * Ignores `fetchedRecord`, so a result from here is never marked as fetched. Only a not-found
 * error counts as missing: any other failure must not set off a fetch from Amazon.
 */
const useBuyBoxQuery: BuyBoxHook = (asin) => {
  const { data, error } = useStoredBuyBox(asin);
  return {
    result: data ? { record: data, isFetched: false } : null,
    isMissing: !data && isNotFoundError(error),
  };
};

/**
 * A record fetched by this form wins over the one in the catalog item. Nothing counts as missing
 * until the catalog item has loaded.
 */
const useCatalogBuyBox: BuyBoxHook = (asin, fetchedRecord) => {
  const catalog = useCatalogItem(asin).data;
  const record = fetchedRecord ?? catalog?.buy_box;
  return {
    result: record ? { record, isFetched: Boolean(fetchedRecord) } : null,
    isMissing: Boolean(catalog) && !record,
  };
};

const useCurrentBuyBox = byLayout(useBuyBoxQuery, useCatalogBuyBox);

function formatPriceSource({ record: { provenance }, isFetched }: BuyBoxResult): string {
  const observedAt = formatDateTime(provenance?.observed_at);
  return `${isFetched ? "From the Buy Box Zanquill fetched" : "From the stored Buy Box"}${observedAt ? `, observed ${observedAt}` : ""}. Edit it to set your own.`;
}

const buyBoxPriceNote = ({ record: { provenance }, isFetched }: BuyBoxResult) =>
  joinWithDots(
    `From the Buy Box (${isFetched ? "fetched" : "stored"})`,
    listingSourceLabel(provenance?.source),
    provenance?.operation && operationLabel(provenance.operation),
    ageText(provenance?.age_seconds),
  );

const MESSAGES = byLayout(
  {
    getSourceNote: formatPriceSource,
    getAppliedMessage: (amount: string) => `Price set to the current Buy Box, ${amount}.`,
    showNoPrice: () => toast("Amazon reported no Buy Box for New condition. The price is unchanged."),
  },
  {
    getSourceNote: buyBoxPriceNote,
    getAppliedMessage: (amount) => `Buy Box price ${amount} filled in.`,
    showNoPrice: () => toast.info("Amazon reports no Buy Box price for this ASIN right now."),
  },
);

export type BuyBox = ReturnType<typeof useBuyBox>;

/** The Buy Box for the form's ASIN, and the actions that copy its price to the form. */
export function useBuyBox({ asin, form, fill }: OfferFlow) {
  // Keyed by ASIN, so an answer that arrives after the ASIN was changed is stored under its own
  // ASIN and doesn't show for the new one.
  const [fetchedByAsin, setFetchedByAsin] = useState<Record<string, BuyBoxRecord>>({});
  // The result whose price was copied, kept apart from the current one so that the note still
  // describes the price in the form after a newer record arrives.
  const [appliedResult, setAppliedResult] = useState<BuyBoxResult | null>(null);
  const { result, isMissing } = useCurrentBuyBox(asin, fetchedByAsin[asin ?? ""]);
  const fetchMutation = useListingsMutation(listingsMutations.fetchBuyBox, {
    fallbackMessage: "Couldn't fetch the Buy Box",
    onSuccess: (record, fetchedAsin) =>
      setFetchedByAsin((previous) => ({ ...previous, [fetchedAsin]: record })),
  });
  useOncePerAsin(isMissing ? asin : null, fetchMutation.run);

  // Returns false and leaves the form alone if there is no ASIN, no record or no price. Otherwise
  // the price is written with two decimals, so 19.9 becomes "19.90", along with its source and
  // time of observation.
  function applyResult(source: BuyBoxResult | null): boolean {
    const price = toNumberOrNull(source?.record.price);
    if (!asin || !source || price === null) return false;
    fill(asin, {
      price: price.toFixed(2),
      price_source: source.isFetched ? "buy_box_fetched" : "buy_box_stored",
      price_observed_at: source.record.provenance?.observed_at ?? null,
    });
    setAppliedResult(source);
    return true;
  }

  // Compares with the ASIN in the form when the answer arrives, not when the request was sent. An
  // answer for an earlier ASIN changes no price and shows no message.
  const applyFetched = useLatestCallback((record: BuyBoxRecord, fetchedAsin: string) => {
    if (fetchedAsin !== asin) return;
    if (applyResult({ record, isFetched: true }))
      toast.success(MESSAGES.getAppliedMessage(moneyText(record.price, record.currency)));
    else MESSAGES.showNoPrice();
  });

  return {
    record: result?.record,
    isFetching: asin !== null && fetchMutation.pendingInputs.includes(asin),
    error: fetchMutation.input === asin ? fetchMutation.error : null,
    /** Says where the form's price came from, if it is a Buy Box price. */
    priceNote: appliedResult && form.price_source !== "manual" ? MESSAGES.getSourceNote(appliedResult) : null,
    applyPrice: () => applyResult(result),
    fetch: () => asin && fetchMutation.run(asin, { onSuccess: applyFetched }),
  };
}
