import { useState } from "react";
import { toast } from "sonner";
import type { BuyBoxRecord } from "#core/api/records/listings.ts";
import { dotted, formatDateTime, toNumberOrNull } from "#shared/format.ts";
import { useLatestCallback } from "#ui/hooks/use-latest-callback.ts";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { operationLabel } from "../../amazon-names.ts";
import { isNotStored } from "../../data/listing-errors.ts";
import { listingsMutations, useListingsMutation } from "../../data/mutations.ts";
import { useCatalogItem, useStoredBuyBox } from "../../data/queries.ts";
import { ageText, listingSourceLabel, moneyText } from "../../parts/words.ts";
import type { OfferFlow } from "../use-offer-draft.ts";
import { useOncePerAsin } from "./use-once-per-asin.ts";

interface Reading {
  record: BuyBoxRecord;
  /** Whether the record was just fetched from Amazon. If not, it was stored earlier. */
  fetched: boolean;
}

/**
 * Returns the Buy Box to show for an ASIN, and whether the service has none stored. `fetched` is the record that this
 * form has fetched from Amazon.
 */
type Source = (
  asin: string | null,
  fetched: BuyBoxRecord | undefined,
) => { reading: Reading | null; isMissing: boolean };

const useBuyBoxRead: Source = (asin) => {
  const { data, error } = useStoredBuyBox(asin);
  return { reading: data ? { record: data, fetched: false } : null, isMissing: !data && isNotStored(error) };
};

const useCatalogBuyBox: Source = (asin, fetched) => {
  const catalog = useCatalogItem(asin).data;
  const record = fetched ?? catalog?.buy_box;
  return {
    reading: record ? { record, fetched: Boolean(fetched) } : null,
    isMissing: Boolean(catalog) && !record,
  };
};

const useShownBuyBox = byLayout(useBuyBoxRead, useCatalogBuyBox);

function priceSourceNote({ record: { provenance }, fetched }: Reading): string {
  const observed = formatDateTime(provenance?.observed_at);
  return `${fetched ? "From the Buy Box Zanquill fetched" : "From the stored Buy Box"}${observed ? `, observed ${observed}` : ""}. Edit it to set your own.`;
}

const buyBoxPriceNote = ({ record: { provenance }, fetched }: Reading) =>
  dotted(
    `From the Buy Box (${fetched ? "fetched" : "stored"})`,
    listingSourceLabel(provenance?.source),
    provenance?.operation && operationLabel(provenance.operation),
    ageText(provenance?.age_seconds),
  );

const WORDS = byLayout(
  {
    note: priceSourceNote,
    taken: (amount: string) => `Price set to the current Buy Box, ${amount}.`,
    tellNone: () => toast("Amazon reported no Buy Box for New condition. The price is unchanged."),
  },
  {
    note: buyBoxPriceNote,
    taken: (amount) => `Buy Box price ${amount} filled in.`,
    tellNone: () => toast.info("Amazon reports no Buy Box price for this ASIN right now."),
  },
);

export type BuyBox = ReturnType<typeof useBuyBox>;

/** The Buy Box for the form's ASIN, and the actions that copy its price to the form. */
export function useBuyBox({ asin, form, fill }: OfferFlow) {
  const [fetchedFor, setFetchedFor] = useState<Record<string, BuyBoxRecord>>({});
  const [taken, setTaken] = useState<Reading | null>(null);
  const { reading, isMissing } = useShownBuyBox(asin, fetchedFor[asin ?? ""]);
  const fetching = useListingsMutation(listingsMutations.fetchBuyBox, {
    fallback: "Couldn't fetch the Buy Box",
    onSuccess: (record, readFor) => setFetchedFor((all) => ({ ...all, [readFor]: record })),
  });
  useOncePerAsin(isMissing ? asin : null, fetching.run);

  function take(from: Reading | null): boolean {
    const price = toNumberOrNull(from?.record.price);
    if (!asin || !from || price === null) return false;
    fill(asin, {
      price: price.toFixed(2),
      price_source: from.fetched ? "buy_box_fetched" : "buy_box_stored",
      price_observed_at: from.record.provenance?.observed_at ?? null,
    });
    setTaken(from);
    return true;
  }

  const takeFetched = useLatestCallback((record: BuyBoxRecord, readFor: string) => {
    if (readFor !== asin) return;
    if (take({ record, fetched: true })) toast.success(WORDS.taken(moneyText(record.price, record.currency)));
    else WORDS.tellNone();
  });

  return {
    record: reading?.record,
    running: asin !== null && fetching.running.includes(asin),
    error: fetching.input === asin ? fetching.error : null,
    /** Says where the form's price came from, if it is a Buy Box price. */
    priceNote: taken && form.price_source !== "manual" ? WORDS.note(taken) : null,
    takePrice: () => take(reading),
    fetch: () => asin && fetching.run(asin, { onSuccess: takeFetched }),
  };
}
