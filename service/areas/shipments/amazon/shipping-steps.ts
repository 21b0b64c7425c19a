/** The steps that ship or cancel a plan. */
import { z } from "zod";
import type { TransportOption } from "#core/api/records/shipments.ts";
import { isFreight, isPartnered, needsDeliveryWindow } from "#features/shipments/amazon-shipping-terms.ts";
import { toIsoString } from "#service/kernel/clock.ts";
import { amount } from "#service/kernel/fields.ts";
import { rejectRequest, requireFound } from "#service/kernel/refusal.ts";
import { defineSwitch } from "#service/kernel/switches.ts";
import { createTypedAmountSchema } from "#service/kernel/typed-values.ts";
import { getAccount } from "#service/shop/account.ts";
import { formatCount } from "#shared/format.ts";
import { removeCostLots } from "../cost-lots.ts";
import { getShipmentBoxes, type PlanContext, type Shipment } from "../plan.ts";
import { pageType } from "../settings.ts";
import { MAX_PARCELS } from "../validation.ts";
import { addConsignment, observeShipments, startShipping } from "./journey.ts";
import {
  bookCarrier,
  createDeliveryWindows,
  createTransportOptions,
  hasReadyDatePassed,
  isPast,
  rejectExpired,
} from "./offers.ts";
import { defineStep } from "./step.ts";

/**
 * Decides whether confirming transportation leaves the plan's last box without an Amazon box ID.
 */
const getBoxMapping = defineSwitch("shipments.box-mapping", ["matched", "unmatched"]);

/**
 * Amounts arrive as text, so they are converted for the comparison. Zero is rejected as well as
 * negative numbers.
 */
const positiveAmount = amount.refine((text) => Number(text) > 0, "Enter a number above 0");
/**
 * The contact may be null and the pallets an empty list, because small parcels need neither.
 * Whether freight has both depends on the mode, so the `transport-options` step checks it.
 */
const freightFields = z.object({
  mode: z.enum(["SPD", "LTL"]),
  ready_to_ship: z.iso.date(),
  contact: z.object({ name: z.string(), phoneNumber: z.string(), email: z.string().nullable() }).nullable(),
  pallets: z.array(
    z.object({
      quantity: positiveAmount.refine((text) => Number.isInteger(Number(text)), "Enter a whole number"),
      length: positiveAmount,
      width: positiveAmount,
      height: positiveAmount,
      weight: positiveAmount,
      stackable: z.boolean(),
    }),
  ),
  freight_class: z.string().nullable(),
  declared_value: createTypedAmountSchema(amount).nullable(),
});

/**
 * `shipment_id` is the plan's own ID of the shipment. Amazon's ID is kept separately in
 * `amazon_shipment_id`, which is what transportation options refer to.
 */
const shipmentFields = z.object({ shipment_id: z.string() });
const requireShipment = ({ plan }: PlanContext, id: string) =>
  requireFound(
    plan.shipments.find((shipment) => shipment.id === id),
    "This plan doesn't have this shipment.",
  );

/** Returns the option that was chosen for a shipment. Throws if it can't be booked now. */
function requireTransportOption(
  { plan, now }: PlanContext,
  shipment: Shipment,
  optionId: string | undefined,
): TransportOption {
  const destination = `the shipment to ${shipment.destination_fc}`;
  // Both IDs have to match, so an option that belongs to another shipment counts as not found. A
  // shipment without a selection passes undefined and ends in the same rejection.
  const option = plan.transport_options.find(
    (it) => it.transportationOptionId === optionId && it.shipmentId === shipment.amazon_shipment_id,
  );
  if (!option) rejectRequest(422, `Choose one of the current carriers for ${destination}.`);
  if (isPast(option.quote?.voidableUntil, now)) rejectExpired(`this quote for ${destination}`);
  // A missing window has to be rejected before its end date is read, because `delivery_window` is
  // null until one is confirmed.
  if (needsDeliveryWindow(option)) {
    if (!shipment.delivery_window) rejectRequest(422, `Confirm a delivery window for ${destination} first.`);
    if (isPast(shipment.delivery_window.endDate, now)) rejectExpired(`the delivery window of ${destination}`);
  }
  return option;
}

/**
 * Sets no permission or requirements, so these steps get the route's defaults for sending.
 */
const TRANSPORT_RULE = { stages: ["transport"] };
/**
 * Replaces the default requirements, so `real` isn't demanded once the carriers are booked.
 */
const AFTER_BOOKING_RULE = { stages: ["confirmed", "shipped"], requirements: ["amazon"] } as const;
const DOCUMENT_RULE = { ...AFTER_BOOKING_RULE, permission: "shipments.read" } as const;

/**
 * The keys become the last part of the step's URL, and `operation` is what the plan records and
 * shows through operationLabel. The steps do their checks first and change the plan just in the
 * function they return. Keep that split in new steps: when Amazon refuses a step, the function
 * isn't called, and a change made outside it would remain.
 */
export const SHIPPING_STEPS = {
  "transport-options": defineStep(
    { ...TRANSPORT_RULE, operation: "generateTransportationOptions" },
    freightFields,
    (context, { mode, ready_to_ship, contact, ...freight }) => {
      const { plan } = context;
      if (hasReadyDatePassed(context, ready_to_ship)) rejectRequest(422, "The ready date is in the past.");
      if (mode === "LTL" && !(contact && freight.pallets.length > 0))
        rejectRequest(422, "Freight needs a contact's name and phone, and at least one pallet.");
      // The limit is inclusive and applies per shipment, so a plan may hold more boxes in total as
      // long as no shipment exceeds it.
      if (
        mode === "SPD" &&
        plan.shipments.some((shipment) => getShipmentBoxes(plan, shipment).length > MAX_PARCELS)
      )
        rejectRequest(422, `A small parcel shipment takes up to ${MAX_PARCELS} boxes. Choose freight.`);
      return () => {
        // Clear the delivery windows if the ready date changes, because they could now start before the goods ship.
        if (ready_to_ship !== plan.ready_to_ship)
          for (const shipment of plan.shipments)
            Object.assign(shipment, { delivery_window: null, delivery_window_options: [] });
        // `freight` holds the remaining fields: pallets, freight class and declared value. The
        // plan is updated before the options are created, because createTransportOptions gets it
        // through the context.
        Object.assign(plan, { shipping_mode: mode, ready_to_ship, contact, freight });
        // Replaces the options of all shipments. An option from an earlier request can't be booked
        // afterwards, since requireTransportOption searches this list.
        plan.transport_options = plan.shipments.flatMap((shipment) =>
          createTransportOptions(context, shipment),
        );
        return `Amazon offers ${formatCount(plan.transport_options.length, "transportation option")}`;
      };
    },
  ),

  "delivery-windows": defineStep(
    { ...TRANSPORT_RULE, operation: "generateDeliveryWindowOptions" },
    shipmentFields,
    (context, body) => {
      const shipment = requireShipment(context, body.shipment_id);
      return () => {
        // Replaces just the choices. A window that was already confirmed stays in
        // `delivery_window`.
        shipment.delivery_window_options = createDeliveryWindows(context);
        return `Amazon sent delivery windows for ${shipment.destination_fc}`;
      };
    },
  ),

  "delivery-window": defineStep(
    { ...TRANSPORT_RULE, operation: "confirmDeliveryWindowOptions" },
    shipmentFields.extend({ option_id: z.string() }),
    (context, body) => {
      const shipment = requireShipment(context, body.shipment_id);
      // The list may not exist before windows were requested. The lookup then yields undefined and
      // is rejected like an unknown or blocked window.
      const deliveryWindow = shipment.delivery_window_options?.find(
        (it) => it.deliveryWindowOptionId === body.option_id,
      );
      if (!deliveryWindow || deliveryWindow.availabilityType === "BLOCKED")
        rejectRequest(409, "This delivery window isn't available.");
      if (isPast(deliveryWindow.endDate, context.now)) rejectExpired("this delivery window");
      // A confirmed window can't be exchanged directly. Sending `transport-options` with another
      // ready date clears it, after which new windows can be requested and confirmed.
      if (shipment.delivery_window) rejectRequest(409, "This shipment already has a delivery window.");
      return () => {
        // Copies the two dates into a new object, so the confirmed window doesn't depend on the
        // list of choices, which a later request may replace.
        shipment.delivery_window = { startDate: deliveryWindow.startDate, endDate: deliveryWindow.endDate };
        return `Delivery window confirmed for ${shipment.destination_fc}`;
      };
    },
  ),

  transport: defineStep(
    { ...TRANSPORT_RULE, operation: "confirmTransportationOptions" },
    z.object({ selections: z.array(shipmentFields.extend({ transportation_option_id: z.string() })) }),
    (context, { selections }) => {
      const { plan } = context;
      // The ready date was checked when the carriers were requested, but it may have passed since
      // then.
      if (hasReadyDatePassed(context)) rejectExpired("carriers for the ready date, which has passed");
      // Finds the option of each shipment before booking any, so one missing or expired choice
      // rejects the whole request and no shipment is booked alone. The loop follows the plan's
      // shipments: a selection for an unknown shipment is ignored, and of two for the same
      // shipment the first counts.
      const bookings = plan.shipments.map((shipment) => {
        const selection = selections.find(({ shipment_id }) => shipment_id === shipment.id);
        const option = requireTransportOption(context, shipment, selection?.transportation_option_id);
        return { shipment, option };
      });
      // Zero lies before any void deadline, so without a ready date the Math.max below picks the
      // deadline.
      const readyTime = plan.ready_to_ship ? Date.parse(plan.ready_to_ship) : 0;
      return () => {
        // The options can be emptied before the loop because `bookings` already holds the chosen
        // ones.
        Object.assign(plan, { stage: "confirmed", transport_options: [] });
        for (const { shipment, option } of bookings) {
          bookCarrier(context, shipment, option);
          addConsignment(context, shipment);
          // Read after bookCarrier, which receives the shipment and can set the deadline. Shipping
          // starts at the later of the two times: with a deadline on 5 March at 10:00 and a ready
          // date of 8 March, that is 8 March at midnight UTC. A shipment without a deadline isn't
          // started here; the `tracking` step does that.
          if (shipment.voidable_until)
            startShipping(context, shipment, Math.max(Date.parse(shipment.voidable_until), readyTime));
        }
        // Needs a plan with at least one box. A box without an Amazon ID is listed in the plan's
        // box mapping issues once its shipment has a carrier.
        if (getBoxMapping(context.workspace) === "unmatched") plan.boxes.at(-1)!.amazon_box_id = null;
        return "Transportation confirmed";
      };
    },
  ),

  labels: defineStep(
    { ...DOCUMENT_RULE, operation: "getLabels" },
    shipmentFields.extend({
      kind: z.enum(["box", "pallet"]),
      page_type: pageType,
      number_of_pallets: z.int().min(1).max(26).default(1),
    }),
    (context, { shipment_id, kind, page_type, number_of_pallets }) => {
      const shipment = requireShipment(context, shipment_id);
      if (kind === "pallet" && !isFreight(shipment)) rejectRequest(422, "Only freight has pallet labels.");
      return () => {
        // Each kind stores its own setting and leaves the other's alone, but both set the same
        // availability flag, which the route for the labels PDF looks for.
        if (kind === "box") shipment.box_paper = page_type;
        else shipment.pallet_labels = number_of_pallets;
        Object.assign(shipment, { labels_available: true, labels_fetched_at: toIsoString(context.now) });
        return `The ${kind} labels of ${shipment.confirmation_id} are ready to print`;
      };
    },
  ),

  "bill-of-lading": defineStep(
    { ...DOCUMENT_RULE, operation: "getBillOfLading" },
    shipmentFields,
    (context, body) => {
      const shipment = requireShipment(context, body.shipment_id);
      if (!isFreight(shipment)) rejectRequest(422, "Only freight has a bill of lading.");
      return () => {
        // Sets the flag that the route for the bill of lading PDF looks for. Repeating the step
        // just renews the time.
        Object.assign(shipment, { bol_available: true, bol_fetched_at: toIsoString(context.now) });
        return `The bill of lading of ${shipment.confirmation_id} is ready`;
      };
    },
  ),

  tracking: defineStep(
    { ...AFTER_BOOKING_RULE, operation: "updateShipmentTrackingDetails" },
    shipmentFields.extend({
      freight_bill_number: z.string().trim().optional(),
      spd: z.array(z.object({ box_id: z.string(), tracking_id: z.string().trim().min(1) })).default([]),
    }),
    (context, { shipment_id, freight_bill_number, spd }) => {
      const shipment = requireShipment(context, shipment_id);
      const boxes = getShipmentBoxes(context.plan, shipment);
      if (isPartnered(shipment.shipping_solution))
        rejectRequest(422, "Partnered carriers report their tracking automatically.");
      // Freight needs its bill number and small parcels at least one box with a number, so a
      // number of the wrong kind doesn't count. A bill number made of spaces is trimmed away and
      // counts as missing.
      const hasTrackingNumber = isFreight(shipment) ? Boolean(freight_bill_number) : spd.length > 0;
      if (!hasTrackingNumber) rejectRequest(422, "Enter a tracking number.");
      const enteredNumbers = [freight_bill_number, ...spd.map(({ tracking_id }) => tracking_id)];
      // Searches the boxes of the whole plan, not just this shipment's, so a box ID copied from
      // another shipment is caught too. Boxes without an Amazon ID are skipped.
      const amazonBox = context.plan.boxes.find(({ amazon_box_id: id }) => id && enteredNumbers.includes(id));
      if (amazonBox)
        rejectRequest(
          422,
          `${amazonBox.amazon_box_id} is Amazon's box ID. Enter the carrier's tracking number.`,
        );
      // Resolves all boxes before any number is stored, so one unknown box rejects the request as
      // a whole. The search is limited to this shipment and uses Amazon's box ID, so a box without
      // one can't be given a number. Boxes may be left out.
      const trackedBoxes = spd.map(({ box_id, tracking_id }) => ({
        box:
          boxes.find((box) => box.amazon_box_id === box_id) ??
          rejectRequest(422, "A box isn't in this shipment."),
        tracking_id,
      }));
      return () => {
        for (const { box, tracking_id } of trackedBoxes) box.tracking_id = tracking_id;
        if (freight_bill_number) shipment.freight_bill_number = freight_bill_number;
        // Entering tracking means that the goods are on their way, so shipping starts now and not
        // at a later deadline. observeShipments follows so that it works on the shipment as
        // started.
        startShipping(context, shipment, context.now);
        observeShipments(context);
        return `Tracking sent for ${shipment.confirmation_id}`;
      };
    },
  ),

  cancel: defineStep(
    {
      operation: "cancelInboundPlan",
      stages: ["created", "packing", "packed", "placement", "transport", "confirmed"],
      requirements: ["amazon"],
    },
    z.unknown(),
    ({ workspace, plan, now }) => {
      // The plan is cancelled as a whole, so one shipment with a closed void window is enough to
      // reject the request.
      if (plan.shipments.some(({ voidable_until }) => isPast(voidable_until, now)))
        rejectRequest(409, "The carrier's void window has closed, so Amazon can no longer cancel this plan.");
      // Null means that no departure is set, which doesn't stand in the way. A departure at
      // exactly the current time counts as left.
      if (plan.shipments.some(({ leaves_at }) => leaves_at !== null && leaves_at <= now))
        rejectRequest(409, "One of this plan's shipments has already left.");
      return () => {
        // Empties the options along with the stage change, so the cancelled plan no longer offers
        // anything to choose.
        Object.assign(plan, {
          stage: "cancelled",
          packing_options: [],
          placement_options: [],
          transport_options: [],
        });
        removeCostLots(workspace, plan.items);
        for (const shipment of plan.shipments) {
          // Shipments get a consignment when transportation is confirmed, so a plan cancelled at
          // an earlier stage may have none to cancel.
          if (shipment.consignment_id) getAccount(workspace).cancelShipment(shipment.consignment_id);
          // Clears both times, so the cancelled shipment has no void deadline or departure ahead
          // of it.
          Object.assign(shipment, { status: "CANCELLED", voidable_until: null, leaves_at: null });
        }
        return "Amazon cancelled the plan";
      };
    },
  ),
};
