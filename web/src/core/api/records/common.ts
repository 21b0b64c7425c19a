/** The source of a record: the seller's own Amazon account, or research through Keepa. */
export type DataPlane = "amazon" | "keepa";

/** An amount, rate or count. The service may send it as a string. */
export type Decimal = number | string;

/** The source of a figure. */
export interface Provenance {
  status: "live" | "cached" | "estimated" | "sample" | "unknown";
  source: string;
  as_of: string | null;
  /** How certain an estimate is, in the service's words. */
  confidence: string | null;
  note: string | null;
}

export interface ListPage<T> {
  items: T[];
  /** The number of items on all pages. */
  total: number;
}

/** A score from 0 to 10, calculated from weighted factors. */
export interface FactorScoreRecord {
  score: number | null;
  /** The share of the factors that had data, from 0 to 1. */
  coverage: number;
  factors: {
    key: string;
    label: string;
    score: number | null;
    explanation: string;
    value: string | null;
    weight: number;
  }[];
  note: string;
}

export interface Bucket {
  label: string;
  count: number;
}

export interface WeeklyValue {
  week: string;
  value: number;
}
