import type { Marketplace } from "#service/kernel/workspace.ts";
import type { Product } from "#service/world/world.ts";
import type { Day } from "./days.ts";
import type { Cents } from "./money.ts";

/** What is peculiar about a seeded SKU. */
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
  /** Its place in `skus`, which are only appended. */
  readonly index: number;
  readonly sku: string;
  readonly story: Story | null;
  asin: string | null;
  /** Null where the marketplace doesn't know the ASIN. */
  product: Product | null;
  title: string | null;
  fnsku: string | null;
  /** Amazon's word, such as "new_new". */
  condition: string;
  channel: "FBA" | "FBM";
  /** What came home when the seller began to send it himself. What was sold from home until that morning is negative. */
  homeMoves: { day: Day; units: number }[];
  marketplace: Marketplace;
  /** Null for a SKU that is known from its buy costs alone. */
  offer: OwnOffer | null;
  available: number;
  /** When units arrived, oldest first. */
  arrivals: { day: Day; units: number }[];
  reserved: number;
  inbound: number;
  unsellable: number;
  /** Units that never arrived, or were taken off an FBM quantity. */
  lost: number;
  /** Units whose sale came with an imported settlement report. */
  reportedSold: number;
  /** The purchases that count, oldest first: what was typed or imported, and what the claims add to it. */
  lots: Lot[];
  /** Deleted: a file mustn't bring them back. */
  removedLots: Lot[];
  /** As they were entered, whatever counts of them. */
  claims: Lot[];
}

export interface Prices {
  price: Cents;
  min: Cents | null;
  max: Cents | null;
  map: Cents | null;
}

export interface OwnOffer extends Prices {
  /** Before any removal. */
  firstListed: Day;
  listed: Day;
  /** When the listing before this one ended. */
  lastEnded?: Day;
  /** When the price or a limit last changed. */
  changed: Day;
  removed: Day | null;
}

/** One purchase: a buy cost. */
export interface Lot {
  id: string;
  day: Day;
  units: number;
  /** What a unit cost in all. */
  landed: Cents;
  /** The part of `landed` that isn't the supplier's price: prep, labels, freight. */
  extra: Cents;
  supplier: string | null;
  /** Nobody said when it was bought. */
  isDayGuessed?: true;
  /** Such a cost is a claim: see `claims.ts`. */
  enteredWith?: "shipment" | "offer";
  /** The first of its SKU, entered in about as many units as were in stock: it tells what those had cost. */
  isOfStock?: true;
  /** When it was entered. */
  enteredOn?: Day;
  removedOn?: Day;
}

/** Units on their way to Amazon, or arrived there. */
export interface Consignment {
  id: string;
  sent: Day;
  /** Where the carrier comes later. */
  leaves?: Day;
  /** When it arrives by itself; null for what people sent, whose arrival `receive` reports. */
  due: Day | null;
  closed: boolean;
  /** What Amazon takes for it, and gives back if it never leaves. */
  fees?: Cents;
  items: { sku: Sku; units: number; received: number; claim?: string | null }[];
}

export const isClaim = ({ enteredWith }: Pick<Lot, "enteredWith">) => enteredWith !== undefined;

/** A purchase as it was entered, whatever counts of it. */
export const enteredLot = ({ claims, lots }: Sku, id: string | null): Lot | undefined =>
  claims.find((it) => it.id === id) ?? lots.find((it) => it.id === id);

/** Whether a purchase was entered since it is listed. One from before the last listing's end may be entered late. */
export const isBoughtAnew = ({ claims, lots, offer: { listed, lastEnded } }: ListedSku) =>
  [...claims, ...lots].some(({ day, enteredOn = day }) => enteredOn >= listed && day >= (lastEnded ?? 0));

export type ListedSku = Sku & { offer: OwnOffer };

/** Has a listing that wasn't removed. */
export const isListed = (sku: Sku): sku is ListedSku => sku.offer !== null && sku.offer.removed === null;
