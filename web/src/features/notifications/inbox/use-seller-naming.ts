/*
 * Gives notifications readable seller names. The function it returns passes rows of the
 * "competitors" category to addSellerNames, along with the sellers of the row's own plane, and
 * hands back other rows as they are.
 */
import { useQuery } from "@tanstack/react-query";
import type { DataPlane } from "#core/api/endpoints.ts";
import { alertedSellersQuery } from "#core/api/queries.ts";
import { useTrackedSellersByName } from "#features/seller-tracking/use-tracked-sellers.ts";
import type { FeedItem } from "../feed/feed.ts";
import { addSellerNames, type NamedNotification } from "../seller-naming.ts";

const QUERY_OPTIONS = { staleTime: 300_000, retry: false } as const;

const isAboutSeller = ({ category }: FeedItem) => category === "competitors";

/** Adds seller names to notifications. Only loads a plane's sellers if one of the rows needs them. */
export function useSellerNaming(rows: readonly FeedItem[]) {
  const needsSellers = (plane: DataPlane) => rows.some((row) => row.plane === plane && isAboutSeller(row));
  // A plane's entry is undefined until its query has data; addSellerNames then falls back to an
  // empty list.
  const sellers = {
    amazon: useQuery({ ...alertedSellersQuery, enabled: needsSellers("amazon"), ...QUERY_OPTIONS }).data,
    keepa: useTrackedSellersByName({ enabled: needsSellers("keepa"), ...QUERY_OPTIONS }).data,
  };
  return (row: FeedItem): NamedNotification =>
    isAboutSeller(row) ? addSellerNames(row, sellers[row.plane]) : row;
}
