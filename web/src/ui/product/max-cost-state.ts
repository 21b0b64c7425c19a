type MaxCostKind = "known" | "none" | "unknown";

/** The highest cost that meets the seller's minimums; "none" when no cost does at this price. */
export interface MaxCostState {
  kind: MaxCostKind;
  value: string | null;
  reason: string | null;
}
