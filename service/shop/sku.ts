import type { Marketplace } from "#service/kernel/workspace.ts";
import type { Product } from "#service/world/world.ts";
import type { Day } from "./days.ts";
import type { Cents } from "./money.ts";

/** Unusual histories of sample SKUs, so that the sample data contains every state that a page can show. */
export type Story =
  | "no-cost"
  | "used-up"
  | "losing"
  | "dormant"
  | "removed"
  | "abroad"
  | "unlisted"
  | "overbought"
  | "runs-out";

export interface Sku {
  /** Its index in `skus`. SKUs are only ever added at the end. */
  readonly index: number;
  readonly name: string;
  readonly story: Story | null;
  asin: string | null;
  /** Null if the marketplace doesn't know the ASIN. */
  product: Product | null;
  title: string | null;
  fnsku: string | null;
  /** Amazon's name for the condition, such as "new_new". */
  condition: string;
  channel: "FBA" | "FBM";
  /**
   * Units that were returned to the seller when the SKU switched from FBA to FBM, and units that the seller shipped to
   * buyers. The latter are negative, and dated one day later.
   */
  homeMoves: { day: Day; units: number }[];
  marketplace: Marketplace;
  /** Null if the SKU was never listed. */
  offer: OwnOffer | null;
  available: number;
  /** When units arrived, oldest first. */
  arrivals: { day: Day; units: number }[];
  reserved: number;
  inbound: number;
  unsellable: number;
  /** Units that never arrived, or were removed from an FBM quantity. */
  lost: number;
  /** Units whose sale is only known from an imported settlement report. */
  reportedSold: number;
  /** The purchases that count, oldest first. A claim's `units` only includes the units that count. */
  lots: Lot[];
  /** Deleted lots. They're kept so that importing a file doesn't bring them back. */
  removedLots: Lot[];
  /** Claims as they were entered, no matter how many of their units count. */
  claims: Lot[];
}

export interface Prices {
  price: Cents;
  min: Cents | null;
  max: Cents | null;
  map: Cents | null;
}

export interface OwnOffer extends Prices {
  /** When it was first listed, even if it was removed and listed again later. */
  firstListed: Day;
  listed: Day;
  /** When the previous listing ended. */
  lastEnded?: Day;
  /** When the price or a limit last changed. */
  changed: Day;
  removed: Day | null;
}

/** A purchase and its buy cost. */
export interface Lot {
  id: string;
  day: Day;
  units: number;
  /** The total cost per unit. */
  landed: Cents;
  /** The part of `landed` that the supplier doesn't get, such as prep, labels and freight. */
  extra: Cents;
  supplier: string | null;
  /** Set if nobody entered the purchase date. */
  isDayGuessed?: true;
  /** Set if the cost was entered with a shipment or an offer, which makes it a claim (see `claims.ts`). */
  enteredWith?: "shipment" | "offer";
  /**
   * Set if this was the SKU's first lot and had about as many units as were in stock. Its cost then applies to that
   * stock.
   */
  isOfStock?: true;
  /** When it was entered. */
  enteredOn?: Day;
  removedOn?: Day;
}

/** Units on their way to Amazon, or already there. */
export interface Consignment {
  id: string;
  sent: Day;
  /** When the carrier picks it up, if that is later than `sent`. */
  leaves?: Day;
  /** When a simulated shipment arrives. Null for people's own shipments, whose arrival `recordArrival` reports. */
  due: Day | null;
  closed: boolean;
  /** Amazon's fees for the consignment. They're refunded if it's canceled. */
  fees?: Cents;
  items: { sku: Sku; units: number; received: number; claim?: string | null }[];
}

export const isClaim = ({ enteredWith }: Pick<Lot, "enteredWith">) => enteredWith !== undefined;

/** Returns a purchase as it was entered, no matter how many of its units count. */
export const findEnteredLot = ({ claims, lots }: Sku, id: string | null): Lot | undefined =>
  claims.find((it) => it.id === id) ?? lots.find((it) => it.id === id);

/**
 * Whether a purchase was entered after the SKU was listed again. Ignores purchases dated before the previous listing
 * ended, because people may enter them late.
 */
export const hasNewPurchase = ({ claims, lots, offer: { listed, lastEnded } }: ListedSku) =>
  [...claims, ...lots].some(({ day, enteredOn = day }) => enteredOn >= listed && day >= (lastEnded ?? 0));

export type ListedSku = Sku & { offer: OwnOffer };

export const isListed = (sku: Sku): sku is ListedSku => sku.offer !== null && sku.offer.removed === null;
