import type {
  OfferChangeKind,
  OfferWatchChange,
  OfferWatchChoices,
  OfferWatchProduct,
  OfferWatchRun,
  OfferWatchSeller,
} from "#core/api/records/alerts.ts";
import type { Observation } from "#service/areas/research/observations.ts";

export interface Followed
  extends Pick<OfferWatchSeller, "id" | "seller_id" | "display_name" | "status" | "known_asin_enabled"> {
  checkedAt: number | null;
}

export interface Watched {
  isManual: boolean;
  isConfirmed: boolean;
  checkedAt: number | null;
  status: "complete" | "partial" | "error" | null;
  offerCount: number | null;
  /** The count that the next is compared with: as last told, else as first seen. */
  toldCount?: number;
  /** When its offers were read: once a week, and last. */
  looks?: Observation[];
  /** By the id of each seller it was checked for: whether a complete list has lacked them. */
  lacked: Map<string, boolean>;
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
  /** The price that the next is compared with: as last told, else as first seen. */
  toldPrice: number;
  /** The complete checks without it, since it was last seen. */
  misses: number[];
  /** The newest first. */
  history: [Sighting, ...Sighting[]];
}

export interface Change {
  id: string;
  kind: OfferChangeKind;
  details: OfferWatchChange["details"];
  asin: string;
  /** Null for a change of the listing as a whole. */
  followedId: string | null;
  at: number;
  alert: "unwanted" | "waiting" | "sent";
}

export interface OfferWatch {
  settings: Required<OfferWatchChoices>;
  sellers: Followed[];
  products: Map<string, Watched>;
  offers: Map<string, SeenOffer>;
  /** These three: the newest first. */
  changes: Change[];
  runs: OfferWatchRun[];
  alertTimes: number[];
}

export const offerKey = (followedId: string, asin: string) => `${followedId} ${asin}`;

export const checkedSellers = ({ sellers }: OfferWatch) =>
  sellers.filter(({ known_asin_enabled, status }) => known_asin_enabled && status === "active");

/** What is kept about a product, begun where there is nothing yet. */
export function watchedOf({ products }: OfferWatch, asin: string): Watched {
  const blank = { isManual: false, isConfirmed: false, checkedAt: null, status: null, offerCount: null };
  if (!products.has(asin)) products.set(asin, { ...blank, lacked: new Map() });
  return products.get(asin)!;
}
