/*
 * Turns the page's query string into the drawer's content, or null when it names none. The order
 * of the checks decides: seller activity comes before a watchlist, and a watchlist before a single
 * product.
 */
import type { DataPlane } from "#core/api/plane.ts";
import { looksLikeAsin } from "#ui/controls/typed-text.ts";
import type { SellerActivityPrefill } from "../seller-activity/editor/form-value.ts";

/** The content of the drawer on the alerts page. */
export type AlertsDrawerTarget =
  | { kind: "seller"; prefill: SellerActivityPrefill }
  | { kind: "list"; id: string; plane: DataPlane }
  | { kind: "new"; asin: string };

export function readAlertsTarget(query: URLSearchParams): AlertsDrawerTarget | null {
  const asin = query.get("asin")?.trim().toUpperCase();
  if (query.get("alert") === "seller_activity")
    return {
      kind: "seller",
      prefill: { seller: query.get("seller") ?? undefined, name: query.get("name"), asin },
    };
  const id = query.get("watchlist");
  // A missing or unknown plane falls back to "amazon".
  if (id) return { kind: "list", id, plane: query.get("plane") === "keepa" ? "keepa" : "amazon" };
  return asin && looksLikeAsin(asin) ? { kind: "new", asin } : null;
}
