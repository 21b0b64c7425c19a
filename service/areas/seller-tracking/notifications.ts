import type { StorefrontPrefs } from "#core/api/records/seller-tracking.ts";
import { trackedSellerLink } from "#frame/navigation/page-links.ts";
import { deliverAlert } from "#service/areas/alerts/delivery.ts";
import { toUtcDay } from "#service/kernel/clock.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { formatCount, formatNames } from "#shared/format.ts";
import {
  getPrefs,
  getSellerName,
  type SellerRecord,
  type StorefrontChange,
  type TrackingState,
} from "./record.ts";

/** For each kind of change, the preference that turns on notifications, and the noun that they use. */
const NOTIFICATION_KINDS: Record<string, [keyof StorefrontPrefs, string]> = {
  sf_new_listing: ["alert_new_listing", "new listing"],
  sf_new: ["alert_new", "newly observed product"],
  sf_returned: ["alert_new", "returned product"],
  sf_bulk_new: ["alert_new", "coverage change"],
  sf_removed: ["alert_removed", "removed product"],
  sf_price: ["alert_price", "price change"],
  sf_count: ["alert_count", "product count change"],
  sf_mix: ["alert_mix", "catalogue mix change"],
  sf_resumed: ["alert_resumed", "resumed storefront"],
};

/** Sends a seller's changes in one notification. Once the daily limit is reached, they wait until the next day. */
export function notifyAboutChanges(
  workspace: Workspace,
  { detailed }: TrackingState,
  seller: SellerRecord,
  changes: readonly StorefrontChange[],
  now: number,
): void {
  const prefs = getPrefs(seller);
  const channels = (["in_app", "email"] as const).filter((channel) => prefs[channel]);
  if (channels.length === 0 || prefs.max_notifications_per_day === 0) {
    seller.untold = [];
    return;
  }
  // Filter the waiting changes again, because the preferences may have changed since.
  const waitingChanges = [...seller.untold, ...changes.map(({ kind, asin }) => ({ kind, asin }))];
  seller.untold = waitingChanges.filter(({ kind }) => prefs[NOTIFICATION_KINDS[kind]![0]]);
  seller.toldAt = seller.toldAt.filter((sentAt) => toUtcDay(sentAt) === toUtcDay(now));
  if (seller.untold.length === 0 || seller.toldAt.length >= prefs.max_notifications_per_day) return;

  const sellerName = getSellerName(workspace, seller);
  const getProductName = (asin: string) =>
    detailed.has(asin) ? `“${workspace.world.findProduct(asin)!.title}”` : asin;
  const summaries = Object.entries(NOTIFICATION_KINDS).flatMap(([kind, [, noun]]) => {
    const changesOfKind = seller.untold.filter((it) => it.kind === kind);
    if (changesOfKind.length === 0) return [];
    const productNames = formatNames(changesOfKind.flatMap(({ asin }) => (asin ? getProductName(asin) : [])));
    return formatCount(changesOfKind.length, noun) + (productNames && `: ${productNames}`);
  });
  deliverAlert(
    workspace,
    channels,
    {
      plane: "keepa",
      category: "competitors",
      title: `${sellerName}: ${formatCount(seller.untold.length, "storefront change")}`,
      body: `${summaries.join("; ")}.`,
      link: trackedSellerLink(seller.id, "alerts"),
      payload: { competitor_id: seller.id, seller_id: seller.sellerId, seller_name: sellerName },
      desktop: prefs.in_app && prefs.desktop,
    },
    now,
  );
  seller.untold = [];
  seller.toldAt.push(now);
}
