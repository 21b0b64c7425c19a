import { useQuery } from "@tanstack/react-query";
import { listingsApi, listingsKeys } from "#core/api/operations/listings.ts";
import type { Decimal } from "#core/api/records/common.ts";
import type { ListingsQuery, SubmissionsQuery } from "#core/api/records/listings.ts";
import { useListAnswer } from "#ui/hooks/use-list.ts";
import { normalizeAsin } from "../offer-terms.ts";
import { isNotStored } from "./listing-errors.ts";

export const useListings = (query: ListingsQuery) =>
  useListAnswer(query, { queryKey: listingsKeys.list(query), queryFn: () => listingsApi.list(query) });

export const useListingSubmissions = (query: SubmissionsQuery) =>
  useListAnswer(query, {
    queryKey: listingsKeys.submissions(query),
    queryFn: () => listingsApi.submissions(query),
  });

export const useSkuTemplates = () =>
  useQuery({ queryKey: listingsKeys.templates, queryFn: listingsApi.templates });

export const useListingBatches = () =>
  useQuery({ queryKey: listingsKeys.batches, queryFn: listingsApi.batches });

/** Creates the query for a single record. It is disabled while the name is null. */
const recordQuery =
  <Answer>(
    keyOf: (name: string) => readonly unknown[],
    read: (name: string) => Promise<Answer>,
    options?: { retry: false },
  ) =>
  (name: string | null) => ({
    queryKey: keyOf(name ?? ""),
    queryFn: () => read(name ?? ""),
    enabled: Boolean(name),
    ...options,
  });

const ONCE = { retry: false } as const;
const listing = recordQuery(listingsKeys.listing, listingsApi.listing);
const submission = recordQuery(listingsKeys.submission, listingsApi.submission);
const catalog = recordQuery(listingsKeys.catalog, listingsApi.catalog);
const batch = recordQuery(listingsKeys.batch, listingsApi.batch);
const buyBox = recordQuery(listingsKeys.buyBox, listingsApi.buyBox, ONCE);
const productType = recordQuery(listingsKeys.productType, listingsApi.productType, ONCE);
const skuCheck = recordQuery(listingsKeys.skuCheck, listingsApi.skuCheck, ONCE);

export const useListing = (id: string | null) => useQuery(listing(id));
export const useListingSubmission = (id: string | null) => useQuery(submission(id));
export const useCatalogItem = (asin: string | null) => useQuery(catalog(asin));
export const useListingBatch = (id: string | null) => useQuery(batch(id));
export const useStoredBuyBox = (asin: string | null) => useQuery(buyBox(asin));
export const useProductType = (name: string | null) => useQuery(productType(name));
export const useSkuCheck = (sku: string | null) => useQuery(skuCheck(sku));

/** Loads the price to compare a new offer with. Returns null for used products, which often cost much less. */
export async function readBuyBoxPrice(asin: string | null, condition: unknown): Promise<Decimal | null> {
  const compared = condition === "new_new" && normalizeAsin(asin);
  if (!compared) return null;
  const { price } = await listingsApi.buyBox(compared).catch((error) => {
    if (isNotStored(error)) return listingsApi.fetchBuyBox(compared);
    throw error;
  });
  return price;
}
