/** The steps that ship or cancel a plan. */
import { z } from "zod";
import { isFreight, isPartnered, needsDeliveryWindow } from "#features/shipments/amazon-shipping-terms.ts";
import { iso } from "#service/kernel/clock.ts";
import { amount } from "#service/kernel/fields.ts";
import { found, refuse } from "#service/kernel/refusal.ts";
import { switchOf } from "#service/kernel/switches.ts";
import { typedMoney } from "#service/kernel/typed-values.ts";
import { accountOf } from "#service/shop/account.ts";
import { countOf } from "#shared/format.ts";
import { removeCostLots } from "../cost-lots.ts";
import { boxesOf, type Scene } from "../plan.ts";
import { pageType } from "../settings.ts";
import { MOST_PARCELS } from "../validation.ts";
import { consign, leave, observeAll } from "./journey.ts";
import { book, deliveryWindows, isOver, isReadyDateOver, refuseGone, transportOptions } from "./offers.ts";
import { step } from "./step.ts";

const boxMapping = switchOf("shipments.box-mapping", ["matched", "unmatched"]);

const positive = amount.refine((text) => Number(text) > 0, "Enter a number above 0");
const freightFields = z.object({
  mode: z.enum(["SPD", "LTL"]),
  ready_to_ship: z.iso.date(),
  contact: z.object({ name: z.string(), phoneNumber: z.string(), email: z.string().nullable() }).nullable(),
  pallets: z.array(
    z.object({
      quantity: positive.refine((text) => Number.isInteger(Number(text)), "Enter a whole number"),
      length: positive,
      width: positive,
      height: positive,
      weight: positive,
      stackable: z.boolean(),
    }),
  ),
  freight_class: z.string().nullable(),
  declared_value: typedMoney(amount).nullable(),
});

const ofShipment = z.object({ shipment_id: z.string() });
const shipmentOf = ({ plan }: Scene, id: string) =>
  found(
    plan.shipments.find((shipment) => shipment.id === id),
    "This plan doesn't have this shipment.",
  );

const CHOOSING = { stages: ["transport"] };
const UNDER_WAY = { stages: ["confirmed", "shipped"], needs: ["amazon"] } as const;
const PAPERS = { ...UNDER_WAY, right: "shipments.read" } as const;

export const SHIPPING_STEPS = {
  "transport-options": step(
    { ...CHOOSING, operation: "generateTransportationOptions" },
    freightFields,
    (scene, { mode, ready_to_ship, contact, ...freight }) => {
      const { plan } = scene;
      if (isReadyDateOver({ ...scene, plan: { ...plan, ready_to_ship } }))
        refuse(422, "The ready date is in the past.");
      if (mode === "LTL" && !(contact && freight.pallets.length > 0))
        refuse(422, "Freight needs a contact's name and phone, and at least one pallet.");
      if (mode === "SPD" && plan.shipments.some((shipment) => boxesOf(plan, shipment).length > MOST_PARCELS))
        refuse(422, `A small parcel shipment takes up to ${MOST_PARCELS} boxes. Choose freight.`);
      return () => {
        // Clear the delivery windows if the ready date changes, because they could now start before the goods ship.
        if (ready_to_ship !== plan.ready_to_ship)
          for (const shipment of plan.shipments)
            Object.assign(shipment, { delivery_window: null, delivery_window_options: [] });
        Object.assign(plan, { shipping_mode: mode, ready_to_ship, contact, freight });
        plan.transport_options = plan.shipments.flatMap((shipment) => transportOptions(scene, shipment));
        return `Amazon offers ${countOf(plan.transport_options.length, "transportation option")}`;
      };
    },
  ),

  "delivery-windows": step(
    { ...CHOOSING, operation: "generateDeliveryWindowOptions" },
    ofShipment,
    (scene, body) => {
      const shipment = shipmentOf(scene, body.shipment_id);
      return () => {
        shipment.delivery_window_options = deliveryWindows(scene);
        return `Amazon sent delivery windows for ${shipment.destination_fc}`;
      };
    },
  ),

  "delivery-window": step(
    { ...CHOOSING, operation: "confirmDeliveryWindowOptions" },
    ofShipment.extend({ option_id: z.string() }),
    (scene, body) => {
      const shipment = shipmentOf(scene, body.shipment_id);
      const window = shipment.delivery_window_options?.find(
        (it) => it.deliveryWindowOptionId === body.option_id,
      );
      if (!window || window.availabilityType === "BLOCKED")
        refuse(409, "This delivery window isn't available.");
      if (isOver(window.endDate, scene.now)) refuseGone("this delivery window");
      if (shipment.delivery_window) refuse(409, "This shipment already has a delivery window.");
      return () => {
        shipment.delivery_window = { startDate: window.startDate, endDate: window.endDate };
        return `Delivery window confirmed for ${shipment.destination_fc}`;
      };
    },
  ),

  transport: step(
    { ...CHOOSING, operation: "confirmTransportationOptions" },
    z.object({ selections: z.array(ofShipment.extend({ transportation_option_id: z.string() })) }),
    (scene, { selections }) => {
      const { plan, now } = scene;
      if (isReadyDateOver(scene)) refuseGone("carriers for the ready date, which has passed");
      const bookings = plan.shipments.map((shipment) => {
        const chosen = selections.find(
          ({ shipment_id }) => shipment_id === shipment.id,
        )?.transportation_option_id;
        const option = plan.transport_options.find(
          (it) => it.transportationOptionId === chosen && it.shipmentId === shipment.amazon_shipment_id,
        );
        if (!option)
          refuse(422, `Choose one of the current carriers for the shipment to ${shipment.destination_fc}.`);
        if (isOver(option.quote?.voidableUntil, now))
          refuseGone(`this quote for the shipment to ${shipment.destination_fc}`);
        if (needsDeliveryWindow(option) && !shipment.delivery_window)
          refuse(422, `Confirm a delivery window for the shipment to ${shipment.destination_fc} first.`);
        if (needsDeliveryWindow(option) && isOver(shipment.delivery_window?.endDate, now))
          refuseGone(`the delivery window of the shipment to ${shipment.destination_fc}`);
        return { shipment, option };
      });
      return () => {
        Object.assign(plan, { stage: "confirmed", transport_options: [] });
        for (const { shipment, option } of bookings) {
          book(scene, shipment, option);
          consign(scene, shipment);
          if (shipment.voidable_until)
            leave(
              scene,
              shipment,
              Math.max(Date.parse(shipment.voidable_until), Date.parse(plan.ready_to_ship ?? "") || 0),
            );
        }
        if (boxMapping(scene.workspace) === "unmatched") plan.boxes.at(-1)!.amazon_box_id = null;
        return "Transportation confirmed";
      };
    },
  ),

  labels: step(
    { ...PAPERS, operation: "getLabels" },
    ofShipment.extend({
      kind: z.enum(["box", "pallet"]),
      page_type: pageType,
      number_of_pallets: z.int().min(1).max(26).default(1),
    }),
    (scene, { shipment_id, kind, page_type, number_of_pallets }) => {
      const shipment = shipmentOf(scene, shipment_id);
      if (kind === "pallet" && !isFreight(shipment)) refuse(422, "Only freight has pallet labels.");
      return () => {
        if (kind === "box") shipment.box_paper = page_type;
        else shipment.pallet_labels = number_of_pallets;
        Object.assign(shipment, { labels_available: true, labels_fetched_at: iso(scene.now) });
        return `The ${kind} labels of ${shipment.confirmation_id} are ready to print`;
      };
    },
  ),

  "bill-of-lading": step({ ...PAPERS, operation: "getBillOfLading" }, ofShipment, (scene, body) => {
    const shipment = shipmentOf(scene, body.shipment_id);
    if (!isFreight(shipment)) refuse(422, "Only freight has a bill of lading.");
    return () => {
      Object.assign(shipment, { bol_available: true, bol_fetched_at: iso(scene.now) });
      return `The bill of lading of ${shipment.confirmation_id} is ready`;
    };
  }),

  tracking: step(
    { ...UNDER_WAY, operation: "updateShipmentTrackingDetails" },
    ofShipment.extend({
      freight_bill_number: z.string().trim().optional(),
      spd: z.array(z.object({ box_id: z.string(), tracking_id: z.string().trim().min(1) })).default([]),
    }),
    (scene, { shipment_id, freight_bill_number, spd }) => {
      const shipment = shipmentOf(scene, shipment_id);
      const boxes = boxesOf(scene.plan, shipment);
      if (isPartnered(shipment.shipping_solution))
        refuse(422, "Partnered carriers report their tracking automatically.");
      if (isFreight(shipment) ? !freight_bill_number : spd.length === 0)
        refuse(422, "Enter a tracking number.");
      const entered = [freight_bill_number, ...spd.map(({ tracking_id }) => tracking_id)];
      const own = scene.plan.boxes.find(({ amazon_box_id: id }) => id && entered.includes(id));
      if (own) refuse(422, `${own.amazon_box_id} is Amazon's box ID. Enter the carrier's tracking number.`);
      const numbers = spd.map(({ box_id, tracking_id }) => ({
        box:
          boxes.find((box) => box.amazon_box_id === box_id) ?? refuse(422, "A box isn't in this shipment."),
        tracking_id,
      }));
      return () => {
        for (const { box, tracking_id } of numbers) box.tracking_id = tracking_id;
        if (freight_bill_number) shipment.freight_bill_number = freight_bill_number;
        leave(scene, shipment, scene.now);
        observeAll(scene);
        return `Tracking sent for ${shipment.confirmation_id}`;
      };
    },
  ),

  cancel: step(
    {
      operation: "cancelInboundPlan",
      stages: ["created", "packing", "packed", "placement", "transport", "confirmed"],
      needs: ["amazon"],
    },
    z.unknown(),
    ({ workspace, plan, now }) => {
      if (plan.shipments.some(({ voidable_until }) => isOver(voidable_until, now)))
        refuse(409, "The carrier's void window has closed, so Amazon can no longer cancel this plan.");
      if (plan.shipments.some(({ leaves_at }) => leaves_at !== null && leaves_at <= now))
        refuse(409, "One of this plan's shipments has already left.");
      return () => {
        Object.assign(plan, {
          stage: "cancelled",
          packing_options: [],
          placement_options: [],
          transport_options: [],
        });
        removeCostLots(workspace, plan.items);
        for (const shipment of plan.shipments) {
          if (shipment.consignment_id) accountOf(workspace).recall(shipment.consignment_id);
          Object.assign(shipment, { status: "CANCELLED", voidable_until: null, leaves_at: null });
        }
        return "Amazon cancelled the plan";
      };
    },
  ),
};
