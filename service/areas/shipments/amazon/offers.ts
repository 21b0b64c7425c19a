/** Simulates the options that Amazon offers for a plan. Each request creates new IDs. */

import type { DeliveryWindowOption, FeeLine, TransportOption } from "#core/api/records/shipments.ts";
import { countPlannedUnits } from "#features/shipments/plan-stages.ts";
import { DAY, HOUR, toIsoDate, toIsoString } from "#service/kernel/clock.ts";
import { createRandom, type Random } from "#service/kernel/random.ts";
import { rejectRequest } from "#service/kernel/refusal.ts";
import { formatDay, getCalendar } from "#service/shop/days.ts";
import { roundToCents } from "#shared/arithmetic.ts";
import { getShipmentBoxes, getTotalPounds, type PlanContext, type Shipment } from "../plan.ts";

/**
 * Each country needs at least as many warehouses as the largest placement has shipments, which is
 * four.
 */
const WAREHOUSES = {
  US: {
    ONT8: "Moreno Valley",
    MDW2: "Joliet",
    FTW1: "Dallas",
    ABE8: "Florence",
    CLT2: "Charlotte",
    IND9: "Greenwood",
  },
  CA: { YYZ5: "Brampton", YYZ4: "Brampton", YVR4: "Tsawwassen", YOW3: "Ottawa" },
  DE: { DTM2: "Dortmund", HAJ1: "Helmstedt", LEJ1: "Leipzig", STR1: "Pforzheim" },
};
/**
 * Marketplaces that aren't listed here use the warehouses in the US.
 */
const COUNTRY_BY_MARKETPLACE: Partial<Record<string, keyof typeof WAREHOUSES>> = {
  A2EUQ1WTGCTBG2: "CA",
  A1PA6795UKMFR9: "DE",
};

/** Returns random numbers that change with each event in the plan's history. */
export const createPlanRandom = ({ plan }: PlanContext, purpose: string): Random =>
  createRandom(`${plan.id} ${plan.events.length} ${purpose}`);

/**
 * A missing time never counts as past, and neither does a time equal to `now`.
 */
export const isPast = (time: string | null | undefined, now: number) => !!time && Date.parse(time) < now;

export const rejectExpired = (option: string) =>
  rejectRequest(409, {
    code: "option_gone",
    reason: `Amazon no longer offers ${option}. Use Refresh status for new ones.`,
  });

/**
 * The amount is in the currency of the workspace's marketplace and rounded to cents, so sums of
 * several prices are sums of rounded values.
 */
const toPrice = ({ workspace }: PlanContext, amount: number) => ({
  amount: roundToCents(amount),
  code: workspace.marketplace.currency,
});
const createFee = (context: PlanContext, description: string, amount: number): FeeLine => ({
  description,
  value: toPrice(context, amount),
});

/**
 * Offers all products in one group and, if there are several, a second option with two groups and
 * a discount. It replaces the earlier options and moves the plan to "packing", so calling it again
 * in that stage simply renews them.
 */
export function offerPacking(context: PlanContext): void {
  const { plan, now } = context;
  // The purpose is part of the seed, so packing and placement draw different numbers even when no
  // event lies between them.
  const rng = createPlanRandom(context, "packing");
  const allItems = plan.items.map(({ seller_sku, quantity }) => ({ msku: seller_sku, quantity }));
  // With an odd number of products the first group gets one more: five become three and two.
  const half = Math.ceil(allItems.length / 2);
  const createOption = (groups: (typeof allItems)[], discounts: FeeLine[]) => ({
    packingOptionId: `po${rng.uuid()}`,
    groups: groups.map((items) => ({ packingGroupId: `pg${rng.uuid()}`, items })),
    fees: [createFee(context, "Inbound processing", 0.04 * countPlannedUnits(plan.items))],
    discounts,
    expiration: toIsoString(now + 7 * DAY),
  });
  // For 100 units the processing fee is 4.00 and this discount 1.50.
  const discount = createFee(context, "Packed by group", 0.015 * countPlannedUnits(plan.items));
  plan.stage = "packing";
  plan.packing_options = [createOption([allItems], [])];
  // A single product can't be split, as the second group would be empty.
  if (allItems.length > 1)
    plan.packing_options.push(createOption([allItems.slice(0, half), allItems.slice(half)], [discount]));
}

/**
 * Fewer shipments cost more per unit. `days` is how long the offer lasts, not how long the
 * delivery takes.
 */
const PLACEMENTS = [
  { shipments: 1, name: "Minimal shipment splits", feePerUnit: 0.3, days: 2 },
  { shipments: 2, name: "Partial shipment splits", feePerUnit: 0.19, days: 3 },
  { shipments: 4, name: "Amazon-optimized shipment splits", feePerUnit: 0, days: 5 },
];

export function offerPlacement(context: PlanContext): void {
  const { plan, now } = context;
  const rng = createPlanRandom(context, "placement");
  const units = countPlannedUnits(plan.items);
  // The last placement splits the boxes into four shipments.
  const placements = plan.boxes.length >= 4 ? PLACEMENTS : PLACEMENTS.slice(0, -1);
  plan.stage = "placement";
  // For 100 units, one shipment costs 30.00, two cost 19.00 less a discount of 2.00, and four are
  // free. The number of shipments never exceeds the number of boxes, so that none stays empty.
  plan.placement_options = placements.map(({ shipments, name, feePerUnit, days }) => ({
    placementOptionId: `pl${rng.uuid()}`,
    shipmentIds: Array.from({ length: Math.min(shipments, plan.boxes.length) }, () => `sh${rng.uuid()}`),
    fees:
      feePerUnit > 0
        ? [createFee(context, `Inbound placement service fee: ${name}`, feePerUnit * units)]
        : [],
    discounts: shipments === 2 ? [createFee(context, "Regional discount", 0.02 * units)] : [],
    expiration: toIsoString(now + days * DAY),
  }));
}

/** Creates the shipments, and divides the boxes among them. */
export function createShipments(context: PlanContext, amazonIds: readonly string[]): void {
  const { plan, now } = context;
  const rng = createPlanRandom(context, "shipments");
  // The length of the sample decides how many shipments are created, and the ID at the same index
  // goes with each warehouse.
  const warehouses = rng.sample(
    Object.entries(WAREHOUSES[COUNTRY_BY_MARKETPLACE[plan.marketplace_id] ?? "US"]),
    amazonIds.length,
  );
  plan.stage = "transport";
  plan.placement_options = [];
  // Fields that are null here are filled in by later steps. Some of those nulls carry meaning:
  // `leaves_at` shows that shipping hasn't started, and `shipped_units` that the shipment hasn't
  // been seen under way.
  plan.shipments = warehouses.map(([code, city], index) => ({
    id: rng.uuid(),
    amazon_shipment_id: amazonIds[index]!,
    confirmation_id: `FBA1${rng.text(8, "BCDFGHJKLMNPQRSTVWXYZ0123456789")}`,
    name: `${plan.name} (${index + 1} of ${amazonIds.length})`,
    status: "WORKING",
    destination_fc: code,
    destination: { city },
    carrier: null,
    shipping_mode: null,
    shipping_solution: null,
    quote_amount: null,
    quote_currency: null,
    transport_option_id: null,
    delivery_window: null,
    delivery_window_options: [],
    voidable_until: null,
    labels_available: false,
    labels_fetched_at: null,
    bol_available: false,
    bol_fetched_at: null,
    shipped_units: null,
    received_units: null,
    items_observed_at: null,
    observed_at: toIsoString(now),
    consignment_id: null,
    leaves_at: null,
    box_paper: null,
    pallet_labels: 0,
  }));
  plan.boxes.forEach((box, index) => {
    // Boxes are divided in order, in blocks of nearly equal size. With five boxes and two
    // shipments, the first three boxes go to the first shipment and the other two to the second.
    box.shipment_id = plan.shipments[Math.floor((index * amazonIds.length) / plan.boxes.length)]!.id;
  });
}

/** Carriers with a price per pound are Amazon's partners. */
const CARRIERS = {
  SPD: [
    { name: "UPS", alphaCode: "UPSN", base: 4, pricePerPound: 0.36 },
    { name: "FedEx", alphaCode: "FDEG" },
    { name: "USPS", alphaCode: "USPS" },
  ],
  LTL: [
    { name: "Amazon Freight", alphaCode: "AZNG", base: 140, pricePerPound: 0.14 },
    { name: "Northway Freight Lines", alphaCode: "NWFL", base: 95, pricePerPound: 0.21 },
    { name: "Other freight carrier", alphaCode: "OTHR" },
  ],
};

/**
 * A booking can be cancelled for one hour with freight, and for a day otherwise.
 */
const getVoidDeadline = ({ plan, now }: PlanContext) => now + (plan.shipping_mode === "LTL" ? HOUR : DAY);

export function createTransportOptions(context: PlanContext, shipment: Shipment): TransportOption[] {
  // Small parcel is assumed while no shipping mode has been chosen.
  const mode = context.plan.shipping_mode ?? "SPD";
  const rng = createPlanRandom(context, `carriers ${shipment.id}`);
  const pounds = getTotalPounds(getShipmentBoxes(context.plan, shipment));
  // The seed is the shipment alone, so the factor stays the same when options are renewed.
  // Otherwise the price would change without any change in weight.
  const distanceFactor = createRandom(shipment.id).between(0.85, 1.25);
  // At 100 pounds and a factor of 1, UPS costs 4 + 36 = 40.00, and Amazon Freight 140 + 14 =
  // 154.00. Carriers without a price per pound have no quote, and need a confirmed delivery window
  // instead.
  return CARRIERS[mode].map(({ name, alphaCode, base = 0, pricePerPound }) => ({
    transportationOptionId: `to${rng.uuid()}`,
    shipmentId: shipment.amazon_shipment_id,
    carrier: { name, alphaCode },
    shippingMode: mode === "LTL" ? "FREIGHT_LTL" : "GROUND_SMALL_PARCEL",
    shippingSolution: pricePerPound ? "AMAZON_PARTNERED_CARRIER" : "USE_YOUR_OWN_CARRIER",
    quote: pricePerPound
      ? {
          cost: toPrice(context, base + pricePerPound * pounds * distanceFactor),
          voidableUntil: toIsoString(getVoidDeadline(context)),
        }
      : null,
    preconditions: pricePerPound ? [] : ["CONFIRMED_DELIVERY_WINDOW"],
  }));
}

/** Books the carrier, and gives the boxes their Amazon IDs. */
export function bookCarrier(context: PlanContext, shipment: Shipment, option: TransportOption): void {
  // The deadline for cancelling starts anew at the booking and isn't taken from the quote. Without
  // a quote there is nothing to cancel, so it stays null.
  Object.assign(shipment, {
    status: "READY_TO_SHIP",
    carrier: option.carrier?.name ?? null,
    shipping_mode: option.shippingMode,
    shipping_solution: option.shippingSolution,
    quote_amount: option.quote?.cost?.amount ?? null,
    quote_currency: option.quote?.cost?.code ?? null,
    transport_option_id: option.transportationOptionId,
    voidable_until: option.quote ? toIsoString(getVoidDeadline(context)) : null,
    observed_at: toIsoString(context.now),
  } satisfies Partial<Shipment>);
  // Boxes are numbered from 1 within their shipment, in the order of the plan, so the third box
  // ends in "U000003".
  getShipmentBoxes(context.plan, shipment).forEach((box, index) => {
    box.amazon_box_id = `${shipment.confirmation_id}U${String(index + 1).padStart(6, "0")}`;
  });
}

export function createDeliveryWindows(context: PlanContext): DeliveryWindowOption[] {
  const rng = createPlanRandom(context, "windows");
  // The first window opens at noon UTC, two days after the ready date, or after today if no date
  // is set.
  const firstStart = Date.parse(context.plan.ready_to_ship ?? toIsoDate(context.now)) + 2 * DAY + 12 * HOUR;
  // Windows begin a week apart and last six days. Ready on 1 March, the first runs from 3 to 9
  // March and the next starts on 10 March.
  return ["BLOCKED", "AVAILABLE", "CONGESTED", "AVAILABLE"].map((availabilityType, week) => ({
    deliveryWindowOptionId: `dw${rng.uuid()}`,
    startDate: toIsoString(firstStart + 7 * week * DAY),
    endDate: toIsoString(firstStart + (7 * week + 6) * DAY),
    availabilityType,
  }));
}

/**
 * The dates are compared as text in the calendar of the workspace. A ready date of today hasn't
 * passed, and neither has a missing one. Callers can pass another date to check it before it is
 * saved.
 */
export const hasReadyDatePassed = ({ workspace, plan, now }: PlanContext, readyDate = plan.ready_to_ship) =>
  readyDate !== null && readyDate < formatDay(getCalendar(workspace).getDayAt(now));

/** Replaces expired options. If the ready date has passed, the user has to choose a new one to get carriers again. */
export function renewTransportOptions(context: PlanContext): void {
  const { plan, now } = context;
  // This has to come first: it empties the transport options, so the next check finds no expired
  // quote and creates no new ones.
  if (hasReadyDatePassed(context)) Object.assign(plan, { ready_to_ship: null, transport_options: [] });
  // One expired quote renews the options of all shipments. Carriers without a quote never expire.
  if (plan.transport_options.some(({ quote }) => isPast(quote?.voidableUntil, now)))
    plan.transport_options = plan.shipments.flatMap((shipment) => createTransportOptions(context, shipment));
  for (const shipment of plan.shipments) {
    if (isPast(shipment.delivery_window?.endDate, now)) shipment.delivery_window = null;
    // One window that has ended is enough to replace the whole list.
    if (shipment.delivery_window_options?.some(({ endDate }) => isPast(endDate, now)))
      shipment.delivery_window_options = createDeliveryWindows(context);
  }
}
