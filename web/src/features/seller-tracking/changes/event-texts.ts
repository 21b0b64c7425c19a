/*
 * Turns a storefront event into its badge, its sentence of detail and, for events found at the
 * start of tracking, an explanation. The values in `details` are checked before use, and a missing
 * one shortens or replaces part of the sentence. The functions keep no state, so the same event
 * gives the same text in both event lists.
 */
import type { StorefrontEvent } from "#core/api/records/seller-tracking.ts";
import { formatDate } from "#shared/format.ts";
import type { BadgeVariant } from "#ui/display/badge.tsx";

type EventDetails = NonNullable<StorefrontEvent["details"]>;

const STOREFRONT_EVENT_KINDS = new Map<string, { label: string; variant: BadgeVariant }>([
  ["sf_new_listing", { label: "New listing", variant: "mark" }],
  ["sf_new", { label: "Newly observed", variant: "keepa" }],
  ["sf_returned", { label: "Observed again", variant: "keepa" }],
  ["sf_bulk_new", { label: "Coverage change", variant: "neutral" }],
  ["sf_removed", { label: "No longer observed", variant: "neutral" }],
  ["sf_price", { label: "Buy Box price change", variant: "caution" }],
  ["sf_count", { label: "Product count change", variant: "caution" }],
  ["sf_mix", { label: "Catalogue mix change", variant: "caution" }],
  ["sf_resumed", { label: "Activity resumed", variant: "caution" }],
]);

/**
 * An unlisted kind is shown by its raw name, so a new kind appears in the lists before it has a
 * label here.
 */
export const getEventBadge = (kind: string) =>
  STOREFRONT_EVENT_KINDS.get(kind) ?? { label: kind, variant: "caution" as const };

/**
 * Cuts the text after ten characters: "2024-05-01T08:30:00Z" gives "2024-05-01". An empty or
 * missing value gives null.
 */
const getDatePart = (time: unknown) => (time ? String(time).slice(0, 10) : null);

/**
 * Includes the leading space and "on", so callers append it directly to a word. Without a usable
 * date the result is empty and the sentence still reads correctly.
 */
function formatDateSuffix(time: unknown): string {
  const date = typeof time === "string" && formatDate(time);
  return date ? ` on ${date}` : "";
}

export const catchUpText = ({ details }: Pick<StorefrontEvent, "details">) =>
  details?.catch_up === true
    ? `Found when you started tracking this seller${formatDateSuffix(details.tracking_started)}. It happened before tracking began, so it wasn't sent as an alert.`
    : null;

/**
 * Returns null unless both flags are exactly true, and `storefrontEventDetail` then uses its
 * sentence about missed checks.
 */
const likelyRemovedText = ({ catch_up, likely, last_seen, confirmed_at }: EventDetails) =>
  catch_up === true && likely === true
    ? `Keepa last saw it in the storefront${formatDateSuffix(last_seen)}, before tracking began; ${confirmed_at ? "later checks confirmed it's gone" : "not confirmed yet"}.`
    : null;

/**
 * Kinds without a case of their own, such as "sf_price" or "sf_count", show the event's `line`
 * unchanged.
 */
export function storefrontEventDetail(event: Pick<StorefrontEvent, "kind" | "line" | "details">): string {
  const details = event.details ?? {};
  const listedDate = getDatePart(details.listed_since);
  const lastSeenDate = getDatePart(details.last_seen);
  switch (event.kind) {
    case "sf_new_listing":
      return `Keepa dates this listing ${listedDate ? `from ${listedDate}` : "as recent"}: a newly created listing.`;
    case "sf_new":
      return details.listing_age === "older"
        ? `Newly observed in the storefront; the listing existed before${listedDate ? ` (listed ${listedDate})` : ""}.`
        : "Newly observed in the storefront; listing age unknown.";
    case "sf_bulk_new":
      return `${details.count ?? "Many"} products appeared at once. Keepa probably started covering more of this storefront.`;
    case "sf_removed":
      return (
        likelyRemovedText(details) ??
        `Missing from ${details.checks_missing ?? 2} checks in a row${lastSeenDate ? `; Keepa last saw it ${lastSeenDate}` : ""}.`
      );
    default:
      return event.line;
  }
}
