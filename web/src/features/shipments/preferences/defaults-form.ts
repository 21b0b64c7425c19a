/*
 * Converts shipment defaults between the stored record and the text that form fields need. Stored
 * values become form values with a fallback for each missing one, the schema checks the address,
 * and the request builder turns blanks back into null. The list of address fields drives the
 * checks and the conversion as well as the form's layout, so a change to it affects all of these.
 */
import { z } from "zod";
import type { ShipFromAddress, ShipmentDefaults } from "#core/api/records/shipments.ts";
import { blankToNull } from "#ui/controls/typed-text.ts";
import { type BoxSizeInput, MEASURES, toDecimalPoint, toSizeInput } from "../box.ts";
import { BOX_LABEL_PAGE_TYPES } from "../shipment-choices.ts";

/**
 * The order is also the order of the inputs on the page. `required` decides whether a blank field
 * is reported as missing and whether it may be saved as null.
 */
export const SHIP_FROM_FIELDS = [
  { key: "name", label: "Contact name", required: true },
  { key: "companyName", label: "Business name", required: false },
  { key: "addressLine1", label: "Address", required: true },
  { key: "addressLine2", label: "Address line 2", required: false },
  { key: "city", label: "City", required: true },
  { key: "stateOrProvinceCode", label: "State or province", required: false },
  { key: "postalCode", label: "Postal code", required: true },
  { key: "countryCode", label: "Country", required: true },
  { key: "phoneNumber", label: "Phone", required: true },
  { key: "email", label: "Email", required: false },
] as const;

export type AddressInput = Record<keyof ShipFromAddress, string>;

/**
 * Missing values become empty strings, because the text fields and the `trim` calls below need a
 * string for each key.
 */
export const toAddressInput = (address: Partial<ShipFromAddress> | null | undefined): AddressInput => ({
  name: address?.name ?? "",
  companyName: address?.companyName ?? "",
  addressLine1: address?.addressLine1 ?? "",
  addressLine2: address?.addressLine2 ?? "",
  city: address?.city ?? "",
  stateOrProvinceCode: address?.stateOrProvinceCode ?? "",
  postalCode: address?.postalCode ?? "",
  countryCode: address?.countryCode?.toUpperCase() ?? "",
  phoneNumber: address?.phoneNumber ?? "",
  email: address?.email ?? "",
});

/**
 * Text of spaces alone counts as missing. The keys come back in display order.
 */
export const getMissingFields = (address: AddressInput) =>
  SHIP_FROM_FIELDS.filter(({ key, required }) => required && !address[key].trim()).map(({ key }) => key);

export const REQUIRED_MESSAGE = "Fill this in.";

/** Ignores the country, because it is always selected. */
const isBlankAddress = (address: AddressInput) =>
  SHIP_FROM_FIELDS.every(({ key }) => key === "countryCode" || !address[key].trim());

/**
 * Expects an address that passed the schema. It doesn't check again, so a blank required field
 * would come out as an empty string.
 */
export function toShipFromAddress(input: AddressInput): ShipFromAddress {
  const address: ShipFromAddress = { ...input };
  for (const field of SHIP_FROM_FIELDS) {
    // Required fields stay strings, and optional ones become null when blank.
    if (field.required) address[field.key] = input[field.key].trim();
    else address[field.key] = blankToNull(input[field.key]);
  }
  return { ...address, countryCode: address.countryCode.toUpperCase() };
}

export interface DefaultsValues
  extends Pick<
    ShipmentDefaults,
    "prep_owner" | "label_owner" | "box_content_source" | "box_label_page_type"
  > {
  /**
   * Held as text for each field, even when no address is stored.
   */
  ship_from: AddressInput;
  /**
   * An empty string means that no marketplace is chosen; the request sends it as null.
   */
  marketplace_id: string;
  box: BoxSizeInput;
}

/** The address is optional, but a partial address is invalid. */
export const defaultsSchema = z.custom<DefaultsValues>().superRefine(({ ship_from }, context) => {
  if (isBlankAddress(ship_from)) return;
  for (const key of getMissingFields(ship_from))
    context.addIssue({ code: "custom", path: ["ship_from", key], message: REQUIRED_MESSAGE });
});

/**
 * Without an argument this gives the values for a workspace that has stored nothing. The country
 * uses `||` where the others use `??`, so an empty code also falls back to "US". This is why the
 * blank check has to skip the country.
 */
export const toDefaultsValues = (stored?: ShipmentDefaults): DefaultsValues => ({
  ship_from: {
    ...toAddressInput(stored?.ship_from),
    countryCode: stored?.ship_from?.countryCode?.toUpperCase() || "US",
  },
  prep_owner: stored?.prep_owner ?? "SELLER",
  label_owner: stored?.label_owner ?? "SELLER",
  box_content_source: stored?.box_content_source ?? "BOX_CONTENT_PROVIDED",
  marketplace_id: stored?.marketplace_id ?? "",
  box_label_page_type: stored?.box_label_page_type ?? BOX_LABEL_PAGE_TYPES[0].value,
  box: toSizeInput(stored?.box),
});

/** Converts the form to a request. Keeps the stored default box if it wasn't edited. */
export function toDefaultsRequest(values: DefaultsValues, stored?: ShipmentDefaults): ShipmentDefaults {
  // Compares the form with the text that the stored box would give, not with the stored box
  // itself. An untouched box is then sent back exactly as stored, without a trip through text. The
  // comparison depends on both objects having their keys in the same order.
  const isBoxUnchanged = JSON.stringify(values.box) === JSON.stringify(toSizeInput(stored?.box));
  // Measures are sent as text with a decimal point: "20,5" becomes "20.5", and a blank field
  // becomes null.
  const measures = Object.fromEntries(
    MEASURES.map((measure) => [measure, toDecimalPoint(values.box[measure]) || null]),
  );
  // The order of the spreads matters. Stored fields that the form doesn't have are kept, form
  // values replace the rest, and the converted address, marketplace and box must come last to
  // replace their raw form versions.
  return {
    ...stored,
    ...values,
    ship_from: isBlankAddress(values.ship_from) ? null : toShipFromAddress(values.ship_from),
    marketplace_id: values.marketplace_id || null,
    box: isBoxUnchanged ? (stored?.box ?? null) : { ...values.box, ...measures },
  };
}
