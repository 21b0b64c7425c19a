/** Which data a record rests on: the seller's own marketplace account, or research through Keepa. */
export type DataPlane = "amazon" | "keepa";

/** An amount, rate or count that may travel as decimal text. */
export type Decimal = number | string;

/** Where a figure comes from. */
export interface Provenance {
  status: "live" | "cached" | "estimated" | "sample" | "unknown";
  source: string;
  as_of: string | null;
  /** The service's word for how sure an estimate is. */
  confidence: string | null;
  note: string | null;
}

export interface ListPage<T> {
  items: T[];
  /** Over all pages. */
  total: number;
}

/** A score of 0 to 10 made of weighted factors. */
export interface FactorScoreRecord {
  score: number | null;
  /** Share of the factors that had data, 0 to 1. */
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
