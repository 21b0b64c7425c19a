/*
 * Collects a seller's storefront changes and sends them as one message over the channels that its
 * preferences allow. The state lives on the seller: `untold` holds the waiting changes, and
 * `toldAt` the times of the day's messages. Nothing here sets a timer, so waiting changes go out
 * only when a later call finds room under the limit.
 */
import type { StorefrontPrefs } from "#core/api/records/seller-tracking.ts";
import { trackedSellerLink } from "#frame/navigation/page-links.ts";
import { deliver } from "#service/areas/alerts/delivery.ts";
import { dayOf } from "#service/kernel/clock.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { countOf, firstNames } from "#shared/format.ts";
import { type Change, nameOf, prefsOf, type Tracked, type Tracking } from "./record.ts";

/** For each kind of change, the preference that turns on notifications, and the noun that they use. */
const KINDS: Record<string, [keyof StorefrontPrefs, string]> = {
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
export function tellChanges(
  workspace: Workspace,
  { detailed }: Tracking,
  seller: Tracked,
  changes: readonly Change[],
  at: number,
): void {
  const prefs = prefsOf(seller);
  const channels = (["in_app", "email"] as const).filter((channel) => prefs[channel]);
  // With no channel or a limit of zero, waiting changes are discarded, so turning notifications on
  // later doesn't send old ones.
  if (channels.length === 0 || prefs.max_notifications_per_day === 0) {
    seller.untold = [];
    return;
  }
  // Filter the waiting changes again, because the preferences may have changed since.
  const waiting = [...seller.untold, ...changes.map(({ kind, asin }) => ({ kind, asin }))];
  // Each kind needs an entry in `KINDS`, or this lookup throws.
  seller.untold = waiting.filter(({ kind }) => prefs[KINDS[kind]![0]]);
  // Only times from the same day as `at` stay, so the length is that day's count.
  seller.toldAt = seller.toldAt.filter((then) => dayOf(then) === dayOf(at));
  if (seller.untold.length === 0 || seller.toldAt.length >= prefs.max_notifications_per_day) return;

  const name = nameOf(workspace, seller);
  const productName = (asin: string) =>
    detailed.has(asin) ? `“${workspace.world.product(asin)!.title}”` : asin;
  // Going through `KINDS` fixes the order of the parts, whatever order the changes came in.
  const told = Object.entries(KINDS).flatMap(([kind, [, noun]]) => {
    const alike = seller.untold.filter((it) => it.kind === kind);
    if (alike.length === 0) return [];
    const names = firstNames(alike.flatMap(({ asin }) => (asin ? productName(asin) : [])));
    return countOf(alike.length, noun) + (names && `: ${names}`);
  });
  deliver(
    workspace,
    channels,
    {
      plane: "keepa",
      category: "competitors",
      title: `${name}: ${countOf(seller.untold.length, "storefront change")}`,
      body: `${told.join("; ")}.`,
      link: trackedSellerLink(seller.id, "alerts"),
      payload: { competitor_id: seller.id, seller_id: seller.sellerId, seller_name: name },
      desktop: prefs.in_app && prefs.desktop,
    },
    at,
  );
  // Cleared only after `deliver` returns, so the changes are still waiting if it throws.
  seller.untold = [];
  seller.toldAt.push(at);
}
