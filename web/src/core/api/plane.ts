/*
 * Sorts record sources, saved search kinds and alert metrics into the two data planes, and turns a
 * plane into a path prefix. A value not recognised as Keepa counts as "amazon".
 */
import type { DataPlane } from "./records/common.ts";

export type { DataPlane };

/**
 * Typed as `unknown` so that `includes` accepts unchecked values.
 */
const KEEPA_SOURCES: readonly unknown[] = ["keepa", "keepa_research", "keepa_seller_tracking"];
const KEEPA_SEARCHES: readonly unknown[] = ["keepa_finder", "keepa_preset"];

/** Returns the data plane that a record from this source belongs to. */
export const planeOf = (source: unknown): DataPlane => (KEEPA_SOURCES.includes(source) ? "keepa" : "amazon");

export const savedSearchPlane = (kind: unknown): DataPlane =>
  KEEPA_SEARCHES.includes(kind) ? "keepa" : "amazon";

export const alertMetricPlane = (metric: string): DataPlane =>
  metric.startsWith("keepa_") ? "keepa" : "amazon";

export const planePrefix = (plane?: DataPlane): "" | "/keepa" => (plane === "keepa" ? "/keepa" : "");

export const PLANES: readonly DataPlane[] = ["amazon", "keepa"];
