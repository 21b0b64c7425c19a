import { useQuery } from "@tanstack/react-query";
import { after, endpoints, qk } from "#core/api/endpoints.ts";
import type { OfferWatchChoices, OfferWatchSeller, OfferWatchSettings } from "#core/api/records/alerts.ts";
import { useOptionalAuth } from "#core/session/use-optional-auth.ts";
import { MINUTE_MS } from "#shared/durations.ts";
import { sendWhole } from "#ui/form/read-then-write.ts";
import { useWrite, type WriteOptions } from "#ui/hooks/use-write.ts";
import { isOwnerOrAdmin } from "#ui/roles.ts";
import { offerWatchBulkBody, sellersInAlert } from "./vocabulary.ts";

export const OFFER_WATCH_READS = {
  status: {
    queryKey: qk.competitorStatus,
    queryFn: () => endpoints.competitorStatus(),
    refetchInterval: MINUTE_MS,
  },
  sellers: { queryKey: qk.competitors, queryFn: () => endpoints.competitors() },
  settings: { queryKey: qk.competitorSettings, queryFn: () => endpoints.competitorSettings() },
  products: { queryKey: qk.monitoredAsins, queryFn: () => endpoints.monitoredAsins() },
};

/**
 * The seller activity alert isn't a record of its own. It's made up of these four responses. The alert exists once it
 * has a seller.
 */
export function useOfferWatch() {
  const reads = [
    useQuery(OFFER_WATCH_READS.status),
    useQuery(OFFER_WATCH_READS.sellers),
    useQuery(OFFER_WATCH_READS.settings),
    useQuery(OFFER_WATCH_READS.products),
  ] as const;
  const [{ data: status }, { data: sellers }, { data: settings }, { data: products }] = reads;
  const inAlert = sellersInAlert(sellers);
  const configured = inAlert.length > 0;
  return {
    data: status && sellers && settings && products && { status, sellers, settings, products },
    isLoading: reads.some(({ isFetched, isLoading }) => isLoading && !isFetched),
    inAlert,
    configured,
    available: configured || status?.amazon_connected === true,
    /** The error of the first request that failed and has no cached data. */
    error: reads.find(({ data, error }) => error && !data)?.error ?? null,
    refetch() {
      for (const read of reads) void read.refetch();
    },
  };
}

export function useOfferWatchRights() {
  const role = useOptionalAuth()?.me?.role;
  return { canEdit: role !== "viewer", canConfigure: isOwnerOrAdmin(role) };
}

export const choicesOf = ({ max_daily_asin_budget: _, ...choices }: OfferWatchSettings): OfferWatchChoices =>
  choices;

/** Every write refreshes everything that shows the alert or its sellers. */
export const useOfferWatchWrite = <Input = void, Answer = unknown>(options: WriteOptions<Input, Answer>) =>
  useWrite({ refreshes: after.trackedSeller, ...options });

const changeSettings = sendWhole(
  "/competitors/settings",
  () => endpoints.competitorSettings().then(choicesOf),
  (choices) => endpoints.putCompetitorSettings(choices),
);

export const useSetSellerActivityEnabled = () =>
  useOfferWatchWrite({
    send: (enabled: boolean) => changeSettings({ enabled }),
    stores: qk.competitorSettings,
    says: ({ enabled }) => `Seller activity alert ${enabled ? "enabled" : "paused"}`,
    fails: "Couldn't change the alert",
  });

export const useDeleteSellerActivityAlert = () =>
  useOfferWatchWrite({
    send: (sellers: readonly OfferWatchSeller[]) =>
      endpoints.offerWatchBulk(offerWatchBulkBody(sellers, false)),
    says: "Seller activity alert deleted",
    fails: "Couldn't delete the alert",
  });
