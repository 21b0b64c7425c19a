type MaxCostKind = "known" | "none" | "unknown";

/** The highest cost that still meets the seller's minimums. "none" means that no cost meets them at this price. */
export interface MaxCostState {
  kind: MaxCostKind;
  value: string | null;
  reason: string | null;
}
