/** The highest cost that meets the seller's minimums; "none" when no cost does at this price. */
export interface MaxCostState {
  kind: "known" | "none" | "unknown";
  value: string | null;
  reason: string | null;
}
