import { z } from "zod";
import type { LabelSettings, ShipFromAddress, ShipmentDefaults } from "#core/api/records/shipments.ts";
import { LABEL_STOCKS } from "#features/shipments/label-stocks.ts";
import {
  BOX_CONTENT_SOURCES,
  BOX_LABEL_PAGE_TYPES,
  PREP_OWNERS,
} from "#features/shipments/shipment-choices.ts";
import { iso } from "#service/kernel/clock.ts";
import { decimal, line } from "#service/kernel/fields.ts";
import { get, put } from "#service/kernel/route.ts";
import { memberStateOf, stateOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";

const ADDRESSES: Record<"US" | "DE", ShipFromAddress> = {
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

export function seededDefaults({ sample, mode, marketplace }: Workspace): ShipmentDefaults {
  const isSetUp = sample !== null && mode !== "setup";
  return {
    ship_from: isSetUp ? { ...ADDRESSES[marketplace.country === "DE" ? "DE" : "US"] } : null,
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

export const defaultsOf = stateOf("shipments.defaults", seededDefaults);

const labelSettingsOf = memberStateOf(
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

const oneOf = <Value extends string>(choices: readonly { value: Value }[]) =>
  z.enum(choices.map(({ value }) => value));
export const unitOwner = oneOf(PREP_OWNERS);
export const boxContentSource = oneOf(BOX_CONTENT_SOURCES);
export const pageType = oneOf(BOX_LABEL_PAGE_TYPES);

export const address = z.object({
  name: line(50),
  companyName: line(50).nullish(),
  addressLine1: line(180),
  addressLine2: line(60).nullish(),
  city: line(50),
  stateOrProvinceCode: line(50).nullish(),
  postalCode: line(50),
  countryCode: z.string().regex(/^[A-Z]{2}$/, "A country code has two letters."),
  phoneNumber: line(50),
  email: line(254).nullish(),
});

/** Accepts any text, because the plan's validation reports invalid measures. */
const measure = z.union([z.string(), z.number()]).nullable().default(null);
export const boxSize = z.object({
  length: measure,
  width: measure,
  height: measure,
  dimension_unit: z.enum(["IN", "CM"]).default("IN"),
  weight: measure,
  weight_unit: z.enum(["LB", "KG"]).default("LB"),
});

const defaultsFields = z.object({
  ship_from: address.nullable(),
  prep_owner: unitOwner,
  label_owner: unitOwner,
  box_content_source: boxContentSource,
  marketplace_id: z.string().nullable(),
  box_label_page_type: pageType,
  box: boxSize.nullable(),
});

const nudge = decimal.transform(Number).refine((mm) => Math.abs(mm) <= 25, "Enter at most 25 mm.");
const labelFields = z.object({
  format: z.enum(LABEL_STOCKS.map(({ id }) => id)),
  include_title: z.boolean(),
  include_expiration: z.boolean(),
  condition: z.string().trim().max(40),
  offset_x_mm: nudge,
  offset_y_mm: nudge,
  auto_print: z.boolean(),
});

export const shipmentSettingsRoutes = [
  get("/shipments/defaults", "shipments.see", ({ workspace }) => defaultsOf(workspace)),
  put(
    "/shipments/defaults",
    { right: "shipments.plan", audit: "shipment_defaults.update" },
    ({ workspace, body, now }) =>
      Object.assign(defaultsOf(workspace), body(defaultsFields), { saved: true, updated_at: iso(now) }),
  ),
  get("/shipments/label-settings", "shipments.see", (member) => labelSettingsOf(member)),
  put("/shipments/label-settings", { right: "shipments.plan", audit: false }, (member) =>
    Object.assign(labelSettingsOf(member), member.body(labelFields), { saved: true }),
  ),
];
