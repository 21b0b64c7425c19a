import type {
  OfferChangeKind,
  OfferWatchChange,
  OfferWatchProduct,
  OfferWatchRun,
  OfferWatchSeller,
  OfferWatchSettingsInput,
} from "#core/api/records/alerts.ts";
import type { Observation } from "#service/areas/research/observations.ts";

export interface FollowedSeller
  extends Pick<OfferWatchSeller, "id" | "seller_id" | "display_name" | "status" | "known_asin_enabled"> {
  checkedAt: number | null;
}

export interface WatchedProduct {
  isManual: boolean;
  isConfirmed: boolean;
  checkedAt: number | null;
  status: "complete" | "partial" | "error" | null;
  offerCount: number | null;
  /**
   * The offer count that the next check compares with: the last reported count, or the first count seen if none has
   * been reported.
   */
  lastReportedCount?: number;
  /** Past checks of the product's offers: one per week, plus the latest. */
  pastObservations?: Observation[];
  /** For each seller ID, whether the seller was ever missing from a complete list of offers. */
  wasMissingBySeller: Map<string, boolean>;
}

export interface Sighting {
  at: number;
  price: number;
  fulfillment: string;
  buyBox: boolean;
  offerCount: number;
}

/** One seller's offer on one product. */
export interface SeenOffer {
  followedId: string;
  asin: string;
  state: OfferWatchProduct["state"];
  inBaseline: boolean;
  firstAt: number;
  removedAt: number | null;
  /**
   * The price that the next check compares with: the last reported price, or the first price seen if none has been
   * reported.
   */
  lastReportedPrice: number;
  /** The times of complete checks that didn't find this offer, since it was last seen. */
  misses: number[];
  /** Newest first. */
  history: [Sighting, ...Sighting[]];
}

export interface OfferChange {
  id: string;
  kind: OfferChangeKind;
  details: OfferWatchChange["details"];
  asin: string;
  /** Null if the change affects the whole listing. */
  followedId: string | null;
  at: number;
  alert: "unwanted" | "waiting" | "sent";
}

export interface OfferWatch {
  settings: Required<OfferWatchSettingsInput>;
  sellers: FollowedSeller[];
  products: Map<string, WatchedProduct>;
  offers: Map<string, SeenOffer>;
  /** This list and the next two are sorted newest first. */
  changes: OfferChange[];
  runs: OfferWatchRun[];
  alertTimes: number[];
}

export const getOfferKey = (followedId: string, asin: string) => `${followedId} ${asin}`;

export const getActiveSellers = ({ sellers }: OfferWatch) =>
  sellers.filter(({ known_asin_enabled, status }) => known_asin_enabled && status === "active");

/** Returns the data stored about a product, and creates it if there is none. */
export function getWatchedProduct({ products }: OfferWatch, asin: string): WatchedProduct {
  const initial = { isManual: false, isConfirmed: false, checkedAt: null, status: null, offerCount: null };
  if (!products.has(asin)) products.set(asin, { ...initial, wasMissingBySeller: new Map() });
  return products.get(asin)!;
}
