import { useQuery, useQueryClient } from "@tanstack/react-query";
import { useState } from "react";
import { isApiError } from "#core/api/api-error.ts";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { SellerResearch } from "#core/api/records/sellers.ts";
import { useAutoRun } from "#features/keepa/use-auto-run.ts";
import { useKeepaRequest } from "../use-keepa-request.ts";
import type { SellerTab } from "./seller-profile.ts";

export interface StorefrontList {
  asins: string[];
  total: number;
  at: string;
}

export type SellerProfileState = ReturnType<typeof useSellerProfile>;
export type ObservedSellerState = SellerProfileState["observed"];

/** Loads a seller's Keepa profile and the workspace's own observations. */
export function useSellerProfile(sellerId: string, tab: SellerTab, openTab: (tab: SellerTab) => void) {
  const research = useQuery({
    queryKey: qk.sellerResearch(sellerId),
    queryFn: () => endpoints.sellerResearch(sellerId),
  });
  const hasKeepa = research.data?.keepa_available === true;

  const competitor_id = research.data?.competitor_id;
  const changes = useQuery({
    queryKey: qk.storefrontEvents({ competitor_id }),
    queryFn: () => endpoints.storefrontEvents({ competitor_id, days: 90 }),
    enabled: hasKeepa && Boolean(competitor_id),
  });

  // Use two hooks, because each one only returns its latest request, and both requests can run at the same time.
  const [storefront, setStorefront] = useState<StorefrontList>();
  const profileFetch = useSellerRefresh(sellerId, hasKeepa && !research.data?.keepa);
  const storefrontFetch = useSellerRefresh(
    sellerId,
    tab === "products" && hasKeepa && !storefront,
    setStorefront,
  );

  return {
    research,
    observed: useObservedSeller(sellerId),
    changes,
    storefront,
    isRefreshing: profileFetch.pending || storefrontFetch.pending,
    refreshProfile: profileFetch.start,
    /** Also opens the tab that shows the list. Opening it starts the same fetch, which is only sent once. */
    loadStorefront() {
      openTab("products");
      storefrontFetch.start();
    },
    dialogs: (
      <>
        {profileFetch.dialog}
        {storefrontFetch.dialog}
      </>
    ),
  };
}

/**
 * Fetches the profile, and also the storefront if `onStorefront` is given. If `shouldStart`, the first fetch starts
 * automatically.
 */
function useSellerRefresh(
  sellerId: string,
  shouldStart: boolean,
  onStorefront?: (list: StorefrontList) => void,
) {
  const queryClient = useQueryClient();
  const includesStorefront = Boolean(onStorefront);
  const { run, isRunning, dialog } = useKeepaRequest(
    {
      key: ["sellers", "refresh", { storefront: includesStorefront }],
      send: (id: string, confirm) => endpoints.refreshSeller(id, { storefront: includesStorefront, confirm }),
      invalidates: [qk.sellerDirectory()],
      onSuccess: ({ profile }, { args: id }) =>
        queryClient.setQueryData<SellerResearch>(
          qk.sellerResearch(id),
          (previous) => previous && { ...previous, keepa: profile },
        ),
    },
    ({ storefront_asins: asins, storefront_total: total }) =>
      onStorefront?.({ asins: asins ?? [], total: total ?? 0, at: new Date().toISOString() }),
  );
  const pending = isRunning(sellerId);

  const start = () => void run(sellerId);
  useAutoRun(sellerId, start, shouldStart);

  return { start, pending, dialog };
}

function useObservedSeller(sellerId: string) {
  const { data, error, isFetched, refetch } = useQuery({
    queryKey: qk.seller(sellerId),
    queryFn: () =>
      endpoints.seller(sellerId).catch((error) => {
        if (isApiError(error) && error.status === 404) return null;
        throw error;
      }),
    staleTime: 300_000,
    retry: 2,
  });
  return {
    /** Null if the seller was never observed. */
    seller: data,
    isSettled: data !== undefined || isFetched,
    hasFailed: data === undefined && isFetched,
    /** Null while a retry is under way. */
    error,
    retry: refetch,
  };
}
