/*
 * Holds the queries, permissions and writes that the seller activity screens share. Components
 * read through the same query definitions and so share cache entries, while changes go through one
 * write wrapper that supplies the default invalidation. Options given to that wrapper are spread
 * last, so a caller's own `invalidates` replaces the default instead of adding to it.
 */
import { useQuery } from "@tanstack/react-query";
import { affectedBy, endpoints, qk } from "#core/api/endpoints.ts";
import type {
  OfferWatchSeller,
  OfferWatchSettings,
  OfferWatchSettingsInput,
} from "#core/api/records/alerts.ts";
import { isOwnerOrAdmin } from "#core/session/roles.ts";
import { useOptionalAuth } from "#core/session/use-optional-auth.ts";
import { MINUTE_MS } from "#shared/durations.ts";
import { createPartialUpdate } from "#ui/form/read-then-write.ts";
import { useWrite, type WriteOptions } from "#ui/hooks/use-write.ts";
import { offerWatchBulkBody, sellersInAlert } from "./vocabulary.ts";

export const OFFER_WATCH_QUERIES = {
  status: {
    queryKey: qk.competitorStatus,
    // Wrapped in an arrow function so that the context React Query passes to a query function
    // doesn't reach the endpoint as an argument.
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
  // `as const` makes this a tuple, so each position keeps its own data type. The order must match
  // the destructuring below.
  const queries = [
    useQuery(OFFER_WATCH_QUERIES.status),
    useQuery(OFFER_WATCH_QUERIES.sellers),
    useQuery(OFFER_WATCH_QUERIES.settings),
    useQuery(OFFER_WATCH_QUERIES.products),
  ] as const;
  const [{ data: status }, { data: sellers }, { data: settings }, { data: products }] = queries;
  const inAlert = sellersInAlert(sellers);
  const isConfigured = inAlert.length > 0;
  // `data` stays unset until all four responses are there, but `inAlert` needs only the sellers.
  // `isLoading` covers just the first attempt of each query, so retries after a failure don't
  // bring the loading state back. An alert that already has a seller stays available even when
  // Amazon isn't connected.
  return {
    data: status && sellers && settings && products && { status, sellers, settings, products },
    isLoading: queries.some(({ isFetched, isLoading }) => isLoading && !isFetched),
    inAlert,
    isConfigured,
    isAvailable: isConfigured || status?.amazon_connected === true,
    /** The error of the first request that failed and has no cached data. */
    error: queries.find(({ data, error }) => error && !data)?.error ?? null,
    refetch() {
      for (const query of queries) void query.refetch();
    },
  };
}

export function useOfferWatchPermissions() {
  const role = useOptionalAuth()?.me?.role;
  return { canEdit: role !== "viewer", canConfigure: isOwnerOrAdmin(role) };
}

/**
 * Drops the one field that isn't sent back, so the rest of a settings response can serve as the
 * input of a write.
 */
export const toSettingsInput = ({
  max_daily_asin_budget: _,
  ...settings
}: OfferWatchSettings): OfferWatchSettingsInput => settings;

/** Every write refreshes everything that shows the alert or its sellers. */
export const useOfferWatchWrite = <Input = void, Data = unknown>(options: WriteOptions<Input, Data>) =>
  useWrite({ invalidates: affectedBy.trackedSeller, ...options });

/**
 * The write takes a full settings object, so a change such as `{ enabled: false }` needs the
 * reader to supply the other fields.
 */
const changeSettings = createPartialUpdate(
  "/competitors/settings",
  () => endpoints.competitorSettings().then(toSettingsInput),
  (settings) => endpoints.putCompetitorSettings(settings),
);

export const useSetSellerActivityEnabled = () =>
  useOfferWatchWrite({
    send: (enabled: boolean) => changeSettings({ enabled }),
    updatesQuery: qk.competitorSettings,
    // The argument is the response, so the toast reports the state that the service returned.
    successMessage: ({ enabled }) => `Seller activity alert ${enabled ? "enabled" : "paused"}`,
    errorMessage: "Couldn't change the alert",
  });

export const useDeleteSellerActivityAlert = () =>
  useOfferWatchWrite({
    // Deleting means switching off every seller passed in, so the caller has to pass all sellers
    // in the alert; any seller left on keeps it in existence.
    send: (sellers: readonly OfferWatchSeller[]) =>
      endpoints.offerWatchBulk(offerWatchBulkBody(sellers, false)),
    successMessage: "Seller activity alert deleted",
    errorMessage: "Couldn't delete the alert",
  });
