/** Simulates the options that Amazon offers for a plan. Each request creates new IDs. */

import type { DeliveryWindowOption, FeeLine, TransportOption } from "#core/api/records/shipments.ts";
import { plannedUnits } from "#features/shipments/plan-stages.ts";
import { DAY, HOUR, iso, isoDate } from "#service/kernel/clock.ts";
import { type Random, random } from "#service/kernel/random.ts";
import { refuse } from "#service/kernel/refusal.ts";
import { calendarOf, dayText } from "#service/shop/days.ts";
import { toCents } from "#shared/arithmetic.ts";
import { boxesOf, poundsOf, type Scene, type Shipment } from "../plan.ts";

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
const COUNTRIES: Partial<Record<string, keyof typeof WAREHOUSES>> = {
  A2EUQ1WTGCTBG2: "CA",
  A1PA6795UKMFR9: "DE",
};

/** Returns random numbers that change with each event in the plan's history. */
export const diceOf = ({ plan }: Scene, what: string): Random =>
  random(`${plan.id} ${plan.events.length} ${what}`);

export const isOver = (time: string | null | undefined, now: number) => !!time && Date.parse(time) < now;

export const refuseGone = (what: string) =>
  refuse(409, {
    code: "option_gone",
    reason: `Amazon no longer offers ${what}. Use Refresh status for new ones.`,
  });

const price = ({ workspace }: Scene, amount: number) => ({
  amount: toCents(amount),
  code: workspace.marketplace.currency,
});
const fee = (scene: Scene, description: string, amount: number): FeeLine => ({
  description,
  value: price(scene, amount),
});

export function offerPacking(scene: Scene): void {
  const { plan, now } = scene;
  const dice = diceOf(scene, "packing");
  const all = plan.items.map(({ seller_sku, quantity }) => ({ msku: seller_sku, quantity }));
  const half = Math.ceil(all.length / 2);
  const option = (groups: (typeof all)[], discounts: FeeLine[]) => ({
    packingOptionId: `po${dice.uuid()}`,
    groups: groups.map((items) => ({ packingGroupId: `pg${dice.uuid()}`, items })),
    fees: [fee(scene, "Inbound processing", 0.04 * plannedUnits(plan.items))],
    discounts,
    expiration: iso(now + 7 * DAY),
  });
  const discount = fee(scene, "Packed by group", 0.015 * plannedUnits(plan.items));
  plan.stage = "packing";
  plan.packing_options = [option([all], [])];
  if (all.length > 1) plan.packing_options.push(option([all.slice(0, half), all.slice(half)], [discount]));
}

const PLACEMENTS = [
  { shipments: 1, name: "Minimal shipment splits", feeAUnit: 0.3, days: 2 },
  { shipments: 2, name: "Partial shipment splits", feeAUnit: 0.19, days: 3 },
  { shipments: 4, name: "Amazon-optimized shipment splits", feeAUnit: 0, days: 5 },
];

export function offerPlacement(scene: Scene): void {
  const { plan, now } = scene;
  const dice = diceOf(scene, "placement");
  const units = plannedUnits(plan.items);
  plan.stage = "placement";
  plan.placement_options = PLACEMENTS.slice(0, plan.boxes.length >= 4 ? 3 : 2).map(
    ({ shipments, name, feeAUnit, days }) => ({
      placementOptionId: `pl${dice.uuid()}`,
      shipmentIds: Array.from({ length: Math.min(shipments, plan.boxes.length) }, () => `sh${dice.uuid()}`),
      fees: feeAUnit > 0 ? [fee(scene, `Inbound placement service fee: ${name}`, feeAUnit * units)] : [],
      discounts: shipments === 2 ? [fee(scene, "Regional discount", 0.02 * units)] : [],
      expiration: iso(now + days * DAY),
    }),
  );
}

/** Creates the shipments, and divides the boxes among them. */
export function place(scene: Scene, amazonIds: readonly string[]): void {
  const { plan, now } = scene;
  const dice = diceOf(scene, "shipments");
  const warehouses = dice.sample(
    Object.entries(WAREHOUSES[COUNTRIES[plan.marketplace_id] ?? "US"]),
    amazonIds.length,
  );
  plan.stage = "transport";
  plan.placement_options = [];
  plan.shipments = warehouses.map(([code, city], index) => ({
    id: dice.uuid(),
    amazon_shipment_id: amazonIds[index]!,
    confirmation_id: `FBA1${dice.text(8, "BCDFGHJKLMNPQRSTVWXYZ0123456789")}`,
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
    observed_at: iso(now),
    consignment_id: null,
    leaves_at: null,
    box_paper: null,
    pallet_labels: 0,
  }));
  plan.boxes.forEach((box, index) => {
    box.shipment_id = plan.shipments[Math.floor((index * amazonIds.length) / plan.boxes.length)]!.id;
  });
}

/** Carriers with a price per pound are Amazon's partners. */
const CARRIERS = {
  SPD: [
    { name: "UPS", alphaCode: "UPSN", base: 4, aPound: 0.36 },
    { name: "FedEx", alphaCode: "FDEG" },
    { name: "USPS", alphaCode: "USPS" },
  ],
  LTL: [
    { name: "Amazon Freight", alphaCode: "AZNG", base: 140, aPound: 0.14 },
    { name: "Northway Freight Lines", alphaCode: "NWFL", base: 95, aPound: 0.21 },
    { name: "Other freight carrier", alphaCode: "OTHR" },
  ],
};

const voidTime = ({ plan, now }: Scene) => now + (plan.shipping_mode === "LTL" ? HOUR : DAY);

export function transportOptions(scene: Scene, shipment: Shipment): TransportOption[] {
  const mode = scene.plan.shipping_mode ?? "SPD";
  const dice = diceOf(scene, `carriers ${shipment.id}`);
  const pounds = poundsOf(boxesOf(scene.plan, shipment));
  const distance = random(shipment.id).between(0.85, 1.25);
  return CARRIERS[mode].map(({ name, alphaCode, base = 0, aPound }) => ({
    transportationOptionId: `to${dice.uuid()}`,
    shipmentId: shipment.amazon_shipment_id,
    carrier: { name, alphaCode },
    shippingMode: mode === "LTL" ? "FREIGHT_LTL" : "GROUND_SMALL_PARCEL",
    shippingSolution: aPound ? "AMAZON_PARTNERED_CARRIER" : "USE_YOUR_OWN_CARRIER",
    quote: aPound
      ? { cost: price(scene, base + aPound * pounds * distance), voidableUntil: iso(voidTime(scene)) }
      : null,
    preconditions: aPound ? [] : ["CONFIRMED_DELIVERY_WINDOW"],
  }));
}

/** Books the carrier, and gives the boxes their Amazon IDs. */
export function book(scene: Scene, shipment: Shipment, option: TransportOption): void {
  Object.assign(shipment, {
    status: "READY_TO_SHIP",
    carrier: option.carrier?.name ?? null,
    shipping_mode: option.shippingMode,
    shipping_solution: option.shippingSolution,
    quote_amount: option.quote?.cost?.amount ?? null,
    quote_currency: option.quote?.cost?.code ?? null,
    transport_option_id: option.transportationOptionId,
    voidable_until: option.quote ? iso(voidTime(scene)) : null,
    observed_at: iso(scene.now),
  } satisfies Partial<Shipment>);
  boxesOf(scene.plan, shipment).forEach((box, index) => {
    box.amazon_box_id = `${shipment.confirmation_id}U${String(index + 1).padStart(6, "0")}`;
  });
}

export function deliveryWindows(scene: Scene): DeliveryWindowOption[] {
  const dice = diceOf(scene, "windows");
  const first = Date.parse(scene.plan.ready_to_ship ?? isoDate(scene.now)) + 2 * DAY + 12 * HOUR;
  return ["BLOCKED", "AVAILABLE", "CONGESTED", "AVAILABLE"].map((availabilityType, week) => ({
    deliveryWindowOptionId: `dw${dice.uuid()}`,
    startDate: iso(first + 7 * week * DAY),
    endDate: iso(first + (7 * week + 6) * DAY),
    availabilityType,
  }));
}

export const isReadyDateOver = ({ workspace, plan, now }: Scene) =>
  plan.ready_to_ship !== null && plan.ready_to_ship < dayText(calendarOf(workspace).dayAt(now));

/** Replaces expired options. If the ready date has passed, the user has to choose a new one to get carriers again. */
export function renewTransport(scene: Scene): void {
  const { plan, now } = scene;
  if (isReadyDateOver(scene)) Object.assign(plan, { ready_to_ship: null, transport_options: [] });
  if (plan.transport_options.some(({ quote }) => isOver(quote?.voidableUntil, now)))
    plan.transport_options = plan.shipments.flatMap((shipment) => transportOptions(scene, shipment));
  for (const shipment of plan.shipments) {
    if (isOver(shipment.delivery_window?.endDate, now)) shipment.delivery_window = null;
    if (shipment.delivery_window_options?.some(({ endDate }) => isOver(endDate, now)))
      shipment.delivery_window_options = deliveryWindows(scene);
  }
}
