/*
 * Holds the shipment defaults of each workspace and the label settings of each member, with the
 * routes that read and save them. The stored state starts from the initial values here, and saving
 * overwrites it in place and marks it as saved. The schemas for addresses, boxes and choices are
 * exported, so that other routes can check the same fields by the same rules.
 */
import { z } from "zod";
import type { LabelSettings, ShipFromAddress, ShipmentDefaults } from "#core/api/records/shipments.ts";
import { LABEL_STOCKS } from "#features/shipments/label-stocks.ts";
import {
  BOX_CONTENT_SOURCES,
  BOX_LABEL_PAGE_TYPES,
  PREP_OWNERS,
} from "#features/shipments/shipment-choices.ts";
import { toIsoString } from "#service/kernel/clock.ts";
import { decimal, requiredText } from "#service/kernel/fields.ts";
import { get, put } from "#service/kernel/route.ts";
import { WORKSPACES } from "#service/kernel/samples.ts";
import { defineMemberState, defineState } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";

const SAMPLE_ADDRESSES: Record<"US" | "DE", ShipFromAddress> = {
  US: {
    name: "Shipping desk",
    companyName: "Harbor & Lane",
    addressLine1: "410 Foundry Road",
    addressLine2: "Unit 12",
    city: "Columbus",
    stateOrProvinceCode: "OH",
    postalCode: "43219",
    countryCode: "US",
    phoneNumber: "614-555-0142",
    email: null,
  },
  DE: {
    name: "Versand",
    addressLine1: "Speicherstraße 8",
    city: "Bremen",
    postalCode: "28217",
    countryCode: "DE",
    phoneNumber: "+49 421 5550 142",
  },
};

/**
 * A workspace that started without a setup gets an address and a box size; others get null for
 * both and `saved: false`. Any country except DE uses the US address.
 */
export function createDefaults({ sample, marketplace }: Workspace): ShipmentDefaults {
  // Use the mode in which the workspace started, because disconnecting Amazon changes the current one.
  const isSetUp = sample !== null && WORKSPACES[sample].mode !== "setup";
  // The address is copied, because the sample is shared by all workspaces and a plan or the
  // settings could otherwise change it for everyone.
  return {
    ship_from: isSetUp ? { ...SAMPLE_ADDRESSES[marketplace.country === "DE" ? "DE" : "US"] } : null,
    prep_owner: "SELLER",
    label_owner: "SELLER",
    box_content_source: "BOX_CONTENT_PROVIDED",
    marketplace_id: null,
    box_label_page_type: "PackageLabel_Thermal_NonPCP",
    box: isSetUp
      ? { length: "18", width: "14", height: "12", weight: "22", dimension_unit: "IN", weight_unit: "LB" }
      : null,
    saved: isSetUp,
    updated_at: null,
  };
}

/**
 * Returns the workspace's saved defaults. Seeded plans call `createDefaults` directly instead, so
 * the user's later changes don't affect them.
 */
export const getShipmentDefaults = defineState("shipments.defaults", createDefaults);

/**
 * These settings are kept per member, so colleagues can use different label stock and offsets in
 * one workspace.
 */
const getLabelSettings = defineMemberState(
  "shipments.label-settings",
  (): LabelSettings => ({
    format: LABEL_STOCKS[0].id,
    include_title: true,
    include_expiration: false,
    condition: "New",
    offset_x_mm: 0,
    offset_y_mm: 0,
    auto_print: false,
    saved: false,
  }),
);

/**
 * Derives the accepted values from the lists of choices, so a choice added to a list is accepted
 * here without another change.
 */
const createChoiceSchema = <Value extends string>(choices: readonly { value: Value }[]) =>
  z.enum(choices.map(({ value }) => value));
export const unitOwner = createChoiceSchema(PREP_OWNERS);
export const boxContentSource = createChoiceSchema(BOX_CONTENT_SOURCES);
export const pageType = createChoiceSchema(BOX_LABEL_PAGE_TYPES);

/**
 * Fields marked `nullish` may be null or left out; the others are required. The country code must
 * be in capitals, so "de" is rejected.
 */
export const addressFields = z.object({
  name: requiredText(50),
  companyName: requiredText(50).nullish(),
  addressLine1: requiredText(180),
  addressLine2: requiredText(60).nullish(),
  city: requiredText(50),
  stateOrProvinceCode: requiredText(50).nullish(),
  postalCode: requiredText(50),
  countryCode: z.string().regex(/^[A-Z]{2}$/, "A country code has two letters."),
  phoneNumber: requiredText(50),
  email: requiredText(254).nullish(),
});

/** Accepts any text, because the plan's validation reports invalid measures. */
const measure = z.union([z.string(), z.number()]).nullable().default(null);
/**
 * Omitted measures become null, and omitted units become inches and pounds. Measures keep the type
 * that was sent, so code that calculates with them has to handle both text and numbers.
 */
export const boxSizeFields = z.object({
  length: measure,
  width: measure,
  height: measure,
  dimension_unit: z.enum(["IN", "CM"]).default("IN"),
  weight: measure,
  weight_unit: z.enum(["LB", "KG"]).default("LB"),
});

/**
 * No field is optional, so a save replaces all the defaults at once. To clear the address, the
 * marketplace or the box, a client must send null instead of leaving the field out.
 */
const defaultsFields = z.object({
  ship_from: addressFields.nullable(),
  prep_owner: unitOwner,
  label_owner: unitOwner,
  box_content_source: boxContentSource,
  marketplace_id: z.string().nullable(),
  box_label_page_type: pageType,
  box: boxSizeFields.nullable(),
});

/**
 * The range is checked after the conversion to a number and applies in both directions: -25 is
 * accepted and 25.1 is not.
 */
const offset = decimal.transform(Number).refine((mm) => Math.abs(mm) <= 25, "Enter at most 25 mm.");
const labelFields = z.object({
  format: z.enum(LABEL_STOCKS.map(({ id }) => id)),
  include_title: z.boolean(),
  include_expiration: z.boolean(),
  condition: z.string().trim().max(40),
  offset_x_mm: offset,
  offset_y_mm: offset,
  auto_print: z.boolean(),
});

/**
 * Both save routes parse the body before `Object.assign` runs, so an invalid one leaves the stored
 * settings untouched. `Object.assign` returns the stored object, so the response shows the
 * settings as they are after the save. `saved` comes last so that it's set on every save.
 */
export const shipmentSettingsRoutes = [
  get("/shipments/defaults", "shipments.see", ({ workspace }) => getShipmentDefaults(workspace)),
  put(
    "/shipments/defaults",
    { permission: "shipments.plan", audit: "shipment_defaults.update" },
    ({ workspace, parseBody, now }) =>
      Object.assign(getShipmentDefaults(workspace), parseBody(defaultsFields), {
        saved: true,
        updated_at: toIsoString(now),
      }),
  ),
  get("/shipments/label-settings", "shipments.see", (context) => getLabelSettings(context)),
  put("/shipments/label-settings", { permission: "shipments.plan", audit: false }, (context) =>
    Object.assign(getLabelSettings(context), context.parseBody(labelFields), { saved: true }),
  ),
];
