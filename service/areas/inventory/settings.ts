/** The restock settings: the workspace's plan, and each SKU's own values. */
import { z } from "zod";
import type { RestockPlanSettings } from "#core/api/records/inventory.ts";
import { PLAN_SETTING_FIELDS } from "#features/inventory/plan-settings.ts";
import { decimal } from "#service/kernel/fields.ts";
import { random } from "#service/kernel/random.ts";
import { stateOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { accountOf } from "#service/shop/account.ts";
import { SUPPLIERS } from "#service/shop/habits.ts";
import { type Cents, centsOf, money } from "#service/shop/money.ts";
import { isSeeded } from "#service/shop/seed.ts";
import type { Sku } from "#service/shop/sku.ts";
import { sumOf } from "#shared/arithmetic.ts";

export const skuName = z.string().trim().min(1, "Enter a SKU").max(80, "A SKU can have up to 80 characters");

export function wholeNumber({ min, max }: { min: number; max: number }) {
  const message = `Enter a whole number from ${min} to ${max.toLocaleString("en-US")}`;
  return z.int(message).min(min, message).max(max, message);
}

const between = (min: number, max: number) =>
  decimal.refine(
    (text) => !(Number(text) < min || Number(text) > max),
    `Enter a number from ${min} to ${max.toLocaleString("en-US")}`,
  );

export const cost = between(0, 100_000);
const discount = between(0, 100);

export const planFields = z.object({
  lead_days: wholeNumber(PLAN_SETTING_FIELDS.lead_days),
  target_days: wholeNumber(PLAN_SETTING_FIELDS.target_days),
  alert_days: wholeNumber(PLAN_SETTING_FIELDS.alert_days),
  low_stock_units: wholeNumber(PLAN_SETTING_FIELDS.low_stock_units),
  overstock_days: wholeNumber(PLAN_SETTING_FIELDS.overstock_days),
});

export const skuSettingFields = z.object({
  source_name: z.string().trim().max(200, "Use at most 200 characters").nullish(),
  source_url: z
    .string()
    .trim()
    .max(2000, "Use at most 2,000 characters")
    .regex(/^https?:\/\//i, "Start the link with https://")
    .nullish(),
  source_price: cost.nullish(),
  coupon_pct: discount.nullish(),
  cashback_pct: discount.nullish(),
  gift_card_pct: discount.nullish(),
  roi_target_pct: between(-100, 10_000).nullish(),
  lead_days: planFields.shape.lead_days.nullish(),
  target_days: planFields.shape.target_days.nullish(),
  alert_days: planFields.shape.alert_days.nullish(),
  prep_cost: cost.nullish(),
  labeling_cost: cost.nullish(),
  freight_cost: cost.nullish(),
  other_cost: cost.nullish(),
  notes: z.string().trim().max(2000, "Use at most 2,000 characters").nullish(),
});

export const EXTRA_COSTS = ["prep_cost", "labeling_cost", "freight_cost", "other_cost"] as const;

export type OwnSettings = z.output<typeof skuSettingFields> & { hidden?: boolean };

interface KeptSettings extends OwnSettings {
  /** When each setting was changed and, if it came from a file, when the file was exported. */
  changed?: Partial<Record<string, { at: number; exported?: number }>>;
}

export const planOf = stateOf(
  "inventory.plan",
  (_: Workspace): RestockPlanSettings => ({
    lead_days: 21,
    target_days: 60,
    alert_days: 7,
    low_stock_units: 2,
    overstock_days: 180,
  }),
);

/** Settings by SKU. A SKU can have settings before it is listed. */
export const skuSettingsOf = stateOf(
  "inventory.sku-settings",
  (workspace: Workspace) =>
    new Map<string, KeptSettings>(
      workspace.sample ? accountOf(workspace).skus.filter(isSeeded).flatMap(seeded) : [],
    ),
);

/** Returns what a unit of this SKU usually costs on top of the supplier's price. */
export function usualExtra(workspace: Workspace, sku: string): Cents {
  const own = skuSettingsOf(workspace).get(sku);
  return sumOf(EXTRA_COSTS, (key) => centsOf(own?.[key] ?? 0));
}

/**
 * Changes a SKU's settings. Null clears a setting, and missing ones stay the same. An imported file doesn't overwrite
 * settings that were changed after its export. Returns whether any were skipped for that reason.
 */
export function changeSkuSettings(workspace: Workspace, sku: string, change: OwnSettings, exported?: number) {
  const all = skuSettingsOf(workspace);
  const { changed, ...own } = all.get(sku) ?? {};
  const at = workspace.clock.now();
  const news = Object.entries(change).filter(
    ([name, value]) => value !== undefined && value !== own[name as keyof OwnSettings],
  );
  const taken = news.filter(([name]) => {
    const last = changed?.[name];
    return !last || exported === undefined || last.at <= exported || last.exported === exported;
  });
  const stamp = exported === undefined ? { at } : { at, exported };
  all.set(sku, {
    ...own,
    ...Object.fromEntries(taken),
    changed: { ...changed, ...Object.fromEntries(taken.map(([name]) => [name, stamp])) },
  });
  return taken.length < news.length;
}

function seeded({ sku, story, lots, offer }: Sku): [string, OwnSettings][] {
  if (!offer) return [];
  if (story === "removed") return [[sku, { hidden: true, notes: "Discontinued by the brand." }]];
  const dice = random(`source of ${sku}`);
  if (story !== "no-cost" && dice.chance(0.35)) return [];
  const lot = lots.at(-1);
  const supplier = SUPPLIERS.find(({ name }) => name === lot?.supplier) ?? dice.pick(SUPPLIERS);
  const paid = lot ? lot.landed - lot.extra : offer.price * 0.3;
  const sometimes = <Value>(chance: number, values: Value[]) =>
    dice.chance(chance) ? dice.pick(values) : null;
  const settings: OwnSettings = {
    source_name: supplier.name,
    source_url: sometimes(0.6, [`https://shop.example.com/item/${sku.toLowerCase()}`]),
    source_price: money(paid * dice.between(0.96, 1.14)),
    coupon_pct: sometimes(0.2, ["5", "10", "15"]),
    cashback_pct: sometimes(0.3, ["1.5", "2", "5"]),
    gift_card_pct: sometimes(0.1, ["4", "7.5"]),
    roi_target_pct: sometimes(0.5, ["30", "35", "50"]),
    lead_days: sometimes(0.25, [supplier.leadDays]),
    freight_cost: lot?.extra ? money(lot.extra) : null,
  };
  return [[sku, settings]];
}
