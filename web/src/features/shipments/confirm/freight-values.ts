/*
 * Converts freight details between three shapes: the stored plan, the form's strings and the
 * request to the service. toFreightValues fills the form, toTransportRequest builds the request,
 * and isQuoted compares such a request with the plan to tell whether its options still match the
 * form. The field list and the pallet defaults are shared with the form, so a change here affects
 * both display and comparison.
 */
import type {
  FreightDetails,
  Pallet,
  ShipFromAddress,
  ShipmentPlan,
  ShippingMode,
} from "#core/api/records/shipments.ts";
import { toNumberOrNull } from "#shared/format.ts";
import { getDayFromNow } from "#ui/filter/date-range.ts";
import { isSame } from "#ui/form/values.ts";

/**
 * Values replace the decimal point with an underscore: 77.5 becomes "FC_77_5" with the label
 * "Class 77.5", and 50 becomes "FC_50".
 */
export const FREIGHT_CLASSES = [
  { value: "NONE", label: "None" },
  ...[50, 55, 60, 65, 70, 77.5, 85, 92.5, 100, 110, 125, 150, 175, 200, 250, 300, 400, 500].map((number) => ({
    value: `FC_${String(number).replace(".", "_")}`,
    label: `Class ${number}`,
  })),
];

/**
 * Sets the column order in the form, the keys of PalletInput and the order in which
 * normalizeFreight lists the numbers.
 */
export const PALLET_FIELDS = ["quantity", "length", "width", "height", "weight"] as const;

type PalletInput = Record<(typeof PALLET_FIELDS)[number], string> & { stackable: boolean };

/** In inches and pounds. */
export const DEFAULT_PALLET: PalletInput = {
  quantity: "1",
  length: "48",
  width: "40",
  height: "50",
  weight: "500",
  stackable: true,
};

/**
 * Numbers are kept as strings, as typed, so an empty input can be held as "".
 */
export interface FreightValues {
  mode: ShippingMode;
  ready_to_ship: string;
  contact: { name: string; phoneNumber: string; email: string };
  pallets: PalletInput[];
  freight_class: string;
  declared_value: string;
}

const toPalletInput = ({ quantity, length, width, height, weight, stackable }: Pallet): PalletInput => ({
  quantity: String(quantity),
  length: String(length),
  width: String(width),
  height: String(height),
  weight: String(weight),
  stackable,
});

export function toFreightValues(
  plan: ShipmentPlan,
  defaultShipFrom?: Partial<ShipFromAddress> | null,
): FreightValues {
  const { contact, freight } = plan;
  // One whole address is chosen: the default if there is one, else the plan's. It only fills
  // contact fields that the plan's own contact lacks. An empty or absent pallet list becomes one
  // default pallet, so the form starts with at least one row.
  const shipFrom = defaultShipFrom ?? plan.ship_from;
  return {
    mode: plan.shipping_mode ?? "SPD",
    ready_to_ship: plan.ready_to_ship ?? getDayFromNow(1),
    contact: {
      name: contact?.name ?? shipFrom?.name ?? "",
      phoneNumber: contact?.phoneNumber ?? shipFrom?.phoneNumber ?? "",
      email: contact?.email ?? "",
    },
    pallets: freight?.pallets?.length ? freight.pallets.map(toPalletInput) : [DEFAULT_PALLET],
    freight_class: freight?.freight_class ?? "FC_125",
    declared_value: String(freight?.declared_value ?? ""),
  };
}

/** Returns the request for transportation options. It only includes the fields that the chosen mode uses. */
export function toTransportRequest({ mode, ready_to_ship, contact, ...freight }: FreightValues) {
  // For small parcels the pallets become an empty list, and the class and declared value become
  // null, even if the form still holds them. A contact is sent only with both a name and a phone
  // number that aren't blank.
  const isLtl = mode === "LTL";
  return {
    mode,
    ready_to_ship,
    contact:
      contact.name.trim() && contact.phoneNumber.trim() ? { ...contact, email: contact.email || null } : null,
    pallets: isLtl
      ? freight.pallets.map((pallet) => ({ ...pallet, dimension_unit: "IN", weight_unit: "LB" }))
      : [],
    freight_class: isLtl ? freight.freight_class : null,
    declared_value: (isLtl && freight.declared_value) || null,
  };
}

/**
 * Keeps the original value when it can't be read as a number, so null stays null instead of
 * turning into a number.
 */
const toComparableValue = (value: unknown) => toNumberOrNull(value) ?? value;

/**
 * Normalizes freight details for a comparison. The plan stores pallets without units, and may format numbers
 * differently.
 */
const normalizeFreight = ({ pallets, freight_class, declared_value }: FreightDetails) => ({
  pallets: pallets?.map((pallet) => [
    ...PALLET_FIELDS.map((field) => toComparableValue(pallet[field])),
    pallet.stackable,
  ]),
  freight_class,
  declared_value: toComparableValue(declared_value),
});

/** Whether the plan's transportation options were quoted for the current form values. */
export function isQuoted(
  values: FreightValues,
  { shipping_mode, ready_to_ship, contact, freight }: ShipmentPlan,
) {
  // Compares the request, not the raw form values, so leftovers from the other mode don't count as
  // changes. For SPD, only the mode and ready date have to match; for LTL, the contact and freight
  // details must match too.
  const request = toTransportRequest(values);
  return (
    request.mode === shipping_mode &&
    request.ready_to_ship === ready_to_ship &&
    (request.mode === "SPD" ||
      (isSame(request.contact, contact) &&
        isSame(normalizeFreight(request), normalizeFreight(freight ?? {}))))
  );
}
