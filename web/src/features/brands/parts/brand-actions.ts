/*
 * Small helpers for acting on a brand: watching, saving, reporting and exporting it.
 */
import { downloadBlob } from "#core/api/files.ts";
import type { SavedItemInput } from "#core/api/records/sourcing.ts";

export const WATCH_ERROR_MESSAGE = "Couldn't update the watchlist. Try again.";

export const getWatchHint = (isWatched: boolean) =>
  isWatched ? "On your Brand Watchlist" : "Add to your Brand Watchlist";

export const toSavedBrand = (brand: string, data: SavedItemInput["data"] = {}): SavedItemInput => ({
  entity_type: "brand",
  entity_key: brand,
  label: brand,
  data,
  shared: false,
});

/**
 * A lone surrogate would make encodeURIComponent throw, so toWellFormed replaces it first.
 */
export const getBrandReportUrl = (brand: string) =>
  `/reports?type=brand&brand=${encodeURIComponent(brand.toWellFormed())}`;

/**
 * The leading byte order mark lets spreadsheet programs recognize the text as UTF-8.
 */
export const saveCsvText = (name: string, text: string) =>
  downloadBlob(new Blob(["\ufeff", text], { type: "text/csv" }), name);
