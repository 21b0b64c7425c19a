/*
 * Holds the queries and the write behind seller tracking: the overview, membership of the seller
 * activity alert, and the immediate storefront check. A check invalidates the competitor queries,
 * so views that use them load the new result.
 */
import { useQuery } from "@tanstack/react-query";
import { toast } from "sonner";
import { isApiError } from "#core/api/api-error.ts";
import { endpoints, qk } from "#core/api/endpoints.ts";
import { alertedSellersQuery } from "#core/api/queries.ts";
import type { OfferWatchSeller } from "#core/api/records/alerts.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { trackingErrorText } from "../tracked-sellers.ts";

export const useTrackingOverview = (refetchInterval?: number) =>
  useQuery({ queryKey: qk.trackingOverview, queryFn: endpoints.trackingOverview, refetchInterval });

/**
 * Defined outside the hook so that its identity stays the same. TanStack Query then reruns it only
 * for new data, instead of building a new set on each render.
 */
const getAlertedIds = (sellers: OfferWatchSeller[]) =>
  new Set(sellers.filter((it) => it.known_asin_enabled).map((it) => it.seller_id));

/**
 * Returns a function that checks whether a seller is in the seller activity alert. It returns false until the alert has
 * loaded.
 */
export function useIsInSellerAlert(amazonConnected: boolean) {
  const { data } = useQuery({ ...alertedSellersQuery, enabled: amazonConnected, select: getAlertedIds });
  return ({ seller_id }: { seller_id: string }) => data?.has(seller_id) ?? false;
}

export const useCheckStorefront = (id: string) =>
  useWrite({
    key: ["check-storefront", id],
    send: () => endpoints.checkStorefront(id),
    invalidates: [qk.competitorsAll],
    // A request can succeed without a check having run, so ran decides between success and
    // warning.
    onSuccess({ ran, snapshot, seller }) {
      if (ran) toast.success(snapshot?.status === "baseline" ? "Baseline stored" : "Storefront checked");
      else toast.warning("Storefront not checked", { description: seller?.sf_last_error });
    },
    // Returning false tells useWrite to show no message, because 424 and 409 have already shown
    // their own toast. Other errors return their text.
    errorMessage(error) {
      const message = trackingErrorText(error, "Check failed");
      const status = isApiError(error) && error.status;
      if (status === 424) toast.warning("Awaiting authorization", { description: message });
      else if (status === 409) toast.info(message);
      else return message;
      return false;
    },
  });
