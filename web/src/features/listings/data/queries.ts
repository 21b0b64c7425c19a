/*
 * Reads listings data through TanStack Query, with keys from listingsKeys. Components that call
 * the same hook with the same arguments share one cached result. The hooks for single records are
 * built with createRecordQuery and accept null, so a component can call them before anything is
 * selected. fetchBuyBoxPrice is a plain async function instead: it calls the API directly and
 * doesn't read or fill the query cache itself.
 */
import { useQuery } from "@tanstack/react-query";
import { listingsApi, listingsKeys } from "#core/api/operations/listings.ts";
import type { Decimal } from "#core/api/records/common.ts";
import type { ListingsQuery, SubmissionsQuery } from "#core/api/records/listings.ts";
import { useListQuery } from "#ui/hooks/use-list.ts";
import { normalizeAsin } from "../offer-terms.ts";
import { isNotFoundError } from "./listing-errors.ts";

export const useListings = (query: ListingsQuery) =>
  useListQuery(query, { queryKey: listingsKeys.list(query), queryFn: () => listingsApi.list(query) });

export const useListingSubmissions = (query: SubmissionsQuery) =>
  useListQuery(query, {
    queryKey: listingsKeys.submissions(query),
    queryFn: () => listingsApi.submissions(query),
  });

export const useSkuTemplates = () =>
  useQuery({ queryKey: listingsKeys.templates, queryFn: listingsApi.templates });

export const useListingBatches = () =>
  useQuery({ queryKey: listingsKeys.batches, queryFn: listingsApi.batches });

/** Creates the query for a single record. It is disabled while the name is null. */
const createRecordQuery =
  <Data>(
    getKey: (name: string) => readonly unknown[],
    fetchRecord: (name: string) => Promise<Data>,
    options?: { retry: false },
  ) =>
  (name: string | null) => ({
    queryKey: getKey(name ?? ""),
    // The fallback only satisfies the string type: without a name, enabled is false and the query
    // doesn't fetch on its own.
    queryFn: () => fetchRecord(name ?? ""),
    enabled: Boolean(name),
    ...options,
  });

/**
 * With this option, a failed lookup is reported after the first attempt instead of being tried
 * again.
 */
const NO_RETRY = { retry: false } as const;
const getListingQuery = createRecordQuery(listingsKeys.listing, listingsApi.listing);
const getSubmissionQuery = createRecordQuery(listingsKeys.submission, listingsApi.submission);
const getCatalogQuery = createRecordQuery(listingsKeys.catalog, listingsApi.catalog);
const getBatchQuery = createRecordQuery(listingsKeys.batch, listingsApi.batch);
const getBuyBoxQuery = createRecordQuery(listingsKeys.buyBox, listingsApi.buyBox, NO_RETRY);
const getProductTypeQuery = createRecordQuery(listingsKeys.productType, listingsApi.productType, NO_RETRY);
const getSkuCheckQuery = createRecordQuery(listingsKeys.skuCheck, listingsApi.skuCheck, NO_RETRY);

export const useListing = (id: string | null) => useQuery(getListingQuery(id));
export const useListingSubmission = (id: string | null) => useQuery(getSubmissionQuery(id));
export const useCatalogItem = (asin: string | null) => useQuery(getCatalogQuery(asin));
export const useListingBatch = (id: string | null) => useQuery(getBatchQuery(id));
export const useStoredBuyBox = (asin: string | null) => useQuery(getBuyBoxQuery(asin));
export const useProductType = (name: string | null) => useQuery(getProductTypeQuery(name));
export const useSkuCheck = (sku: string | null) => useQuery(getSkuCheckQuery(sku));

/** Loads the price to compare a new offer with. Returns null for used products, which often cost much less. */
export async function fetchBuyBoxPrice(asin: string | null, condition: unknown): Promise<Decimal | null> {
  const validAsin = normalizeAsin(asin);
  // Only “new_new” gets a price. Any other condition, or an ASIN that normalizes to nothing,
  // returns null without a request.
  if (condition !== "new_new" || !validAsin) return null;
  // Asks for the stored price first. On a 404 it falls back to fetchBuyBox; any other error is
  // thrown on to the caller, so a failure isn't mistaken for a missing price.
  const { price } = await listingsApi.buyBox(validAsin).catch((error) => {
    if (isNotFoundError(error)) return listingsApi.fetchBuyBox(validAsin);
    throw error;
  });
  return price;
}
