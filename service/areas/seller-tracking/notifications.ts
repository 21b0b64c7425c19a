/*
 * Merges new storefront changes with those still waiting on the seller record, and sends them as
 * one alert if the preferences and the daily limit allow it. Both the waiting changes and the
 * sending times are stored on the record, so each call continues from the last one. The caller
 * supplies the time, which lets the sample data replay past checks with their own dates.
 */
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
const NOTIFICATION_KINDS: Record<string, { pref: keyof StorefrontPrefs; noun: string }> = {
  sf_new_listing: { pref: "alert_new_listing", noun: "new listing" },
  sf_new: { pref: "alert_new", noun: "newly observed product" },
  sf_returned: { pref: "alert_new", noun: "returned product" },
  sf_bulk_new: { pref: "alert_new", noun: "coverage change" },
  sf_removed: { pref: "alert_removed", noun: "removed product" },
  sf_price: { pref: "alert_price", noun: "price change" },
  sf_count: { pref: "alert_count", noun: "product count change" },
  sf_mix: { pref: "alert_mix", noun: "catalogue mix change" },
  sf_resumed: { pref: "alert_resumed", noun: "resumed storefront" },
};

/** Sends a seller's changes in one notification. Once the daily limit is reached, they wait until the next day. */
export function notifyAboutChanges(
  workspace: Workspace,
  { asinsWithDetails }: TrackingState,
  seller: SellerRecord,
  changes: readonly StorefrontChange[],
  now: number,
): void {
  const prefs = getPrefs(seller);
  const channels = (["in_app", "email"] as const).filter((channel) => prefs[channel]);
  // Changes are dropped here instead of kept, so they don't arrive in a burst when notifications
  // are turned on again.
  if (channels.length === 0 || prefs.max_notifications_per_day === 0) {
    seller.unreportedChanges = [];
    return;
  }
  // Filter the waiting changes again, because the preferences may have changed since.
  const pendingChanges = [
    ...seller.unreportedChanges,
    ...changes.map(({ kind, asin }) => ({ kind, asin })),
  ].filter(({ kind }) => prefs[NOTIFICATION_KINDS[kind]!.pref]);
  // Saved before the limit is checked, so that changes over the limit are kept. With a limit of 2,
  // a third call on the same day stops below, and its changes join the first alert of a later day.
  seller.unreportedChanges = pendingChanges;
  seller.notificationTimes = seller.notificationTimes.filter((sentAt) => toUtcDay(sentAt) === toUtcDay(now));
  if (pendingChanges.length === 0 || seller.notificationTimes.length >= prefs.max_notifications_per_day)
    return;

  const sellerName = getSellerName(workspace, seller);
  // Products without fetched details appear as their ASIN.
  const getProductName = (asin: string) =>
    asinsWithDetails.has(asin) ? `“${workspace.world.findProduct(asin)!.title}”` : asin;
  const summaries: string[] = [];
  for (const [kind, { noun }] of Object.entries(NOTIFICATION_KINDS)) {
    const changesOfKind = pendingChanges.filter((it) => it.kind === kind);
    if (changesOfKind.length === 0) continue;
    // Some changes have no ASIN. They still count in the summary, but add no name, and if no names
    // remain, the colon is left out too.
    const asins = changesOfKind.map(({ asin }) => asin).filter((asin) => asin !== null);
    const productNames = formatNames(asins.map(getProductName));
    summaries.push(formatCount(changesOfKind.length, noun) + (productNames && `: ${productNames}`));
  }
  deliverAlert(
    workspace,
    channels,
    {
      plane: "keepa",
      category: "competitors",
      title: `${sellerName}: ${formatCount(pendingChanges.length, "storefront change")}`,
      body: `${summaries.join("; ")}.`,
      link: trackedSellerLink(seller.id, "alerts"),
      payload: { competitor_id: seller.id, seller_id: seller.sellerId, seller_name: sellerName },
      desktop: prefs.in_app && prefs.desktop,
    },
    now,
  );
  // These two updates belong together: the first prevents sending the same changes twice, and the
  // second uses up one of the day's notifications.
  seller.unreportedChanges = [];
  seller.notificationTimes.push(now);
}
