/*
 * Holds the choices and defaults of a price drop scan and converts the typed settings into a
 * request.
 */
import type { KeepaPriceDropRequest } from "#core/api/records/keepa.ts";
import { parseFilterNumber } from "../filter-number.ts";

/**
 * The setting panels look up the type by option index, so the array order is also the display
 * order.
 */
export const PRICE_TYPES = [
  { type: 0, label: "Amazon" },
  { type: 1, label: "New (3rd party)" },
  { type: 18, label: "Buy Box" },
] as const;

/** The settings as typed. */
export type ScanSettings = Pick<KeepaPriceDropRequest, "price_type" | "near_low"> &
  Record<"min_drop_pct" | "max_rank" | "min_price" | "max_price", string>;

export const DEFAULT_SETTINGS: ScanSettings = {
  price_type: 0,
  min_drop_pct: "20",
  max_rank: "",
  min_price: "",
  max_price: "",
  near_low: false,
};

/**
 * Blank prices become null, while "19.99" stays text.
 */
export const toScanRequest = (settings: ScanSettings): Omit<KeepaPriceDropRequest, "confirm"> => ({
  ...settings,
  min_drop_pct: Number(settings.min_drop_pct),
  max_rank: parseFilterNumber(settings.max_rank, "count"),
  min_price: settings.min_price || null,
  max_price: settings.max_price || null,
});
