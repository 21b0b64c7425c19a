/** The restock settings: the workspace's plan, and each SKU's own values. */
import { z } from "zod";
import type { RestockPlanSettings } from "#core/api/records/inventory.ts";
import { PLAN_SETTING_FIELDS } from "#features/inventory/plan-settings.ts";
import { decimal } from "#service/kernel/fields.ts";
import { createRandom } from "#service/kernel/random.ts";
import { defineState } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getAccount } from "#service/shop/account.ts";
import { SUPPLIERS } from "#service/shop/habits.ts";
import { type Cents, centsToAmount, toWholeCents } from "#service/shop/money.ts";
import { isSeeded } from "#service/shop/seed.ts";
import type { Sku } from "#service/shop/sku.ts";
import { sumBy } from "#shared/arithmetic.ts";

/**
 * Trimming comes before the length checks, so a SKU of only spaces is rejected as empty.
 */
export const skuSchema = z
  .string()
  .trim()
  .min(1, "Enter a SKU")
  .max(80, "A SKU can have up to 80 characters");

/**
 * The same message is set for fractions, low values and high values, so the user sees the whole
 * rule whichever part the input breaks.
 */
export function createWholeNumberSchema({ min, max }: { min: number; max: number }) {
  const message = `Enter a whole number from ${min} to ${max.toLocaleString("en-US")}`;
  return z.int(message).min(min, message).max(max, message);
}

/**
 * The text is converted only for the comparison. If it isn't a number, both comparisons are false,
 * so this check adds no range message to what the decimal field reports itself.
 */
const createDecimalSchema = (min: number, max: number) =>
  decimal.refine(
    (text) => !(Number(text) < min || Number(text) > max),
    `Enter a number from ${min} to ${max.toLocaleString("en-US")}`,
  );

export const costSchema = createDecimalSchema(0, 100_000);
/**
 * The upper limit keeps the discounted price from going below zero: at 100, nothing is left of it.
 */
const discountSchema = createDecimalSchema(0, 100);

/**
 * All five fields are required, so a change to the plan has to send the complete plan.
 */
export const planSchema = z.object({
  lead_days: createWholeNumberSchema(PLAN_SETTING_FIELDS.lead_days),
  target_days: createWholeNumberSchema(PLAN_SETTING_FIELDS.target_days),
  alert_days: createWholeNumberSchema(PLAN_SETTING_FIELDS.alert_days),
  low_stock_units: createWholeNumberSchema(PLAN_SETTING_FIELDS.low_stock_units),
  overstock_days: createWholeNumberSchema(PLAN_SETTING_FIELDS.overstock_days),
});

/**
 * A field can be missing, which keeps the stored value, or null, which clears it. Hiding a SKU
 * isn't part of this schema and has its own route.
 */
export const skuSettingsSchema = z.object({
  source_name: z.string().trim().max(200, "Use at most 200 characters").nullish(),
  source_url: z
    .string()
    .trim()
    .max(2000, "Use at most 2,000 characters")
    .regex(/^https?:\/\//i, "Start the link with https://")
    .nullish(),
  source_price: costSchema.nullish(),
  coupon_pct: discountSchema.nullish(),
  cashback_pct: discountSchema.nullish(),
  gift_card_pct: discountSchema.nullish(),
  roi_target_pct: createDecimalSchema(-100, 10_000).nullish(),
  lead_days: planSchema.shape.lead_days.nullish(),
  target_days: planSchema.shape.target_days.nullish(),
  alert_days: planSchema.shape.alert_days.nullish(),
  prep_cost: costSchema.nullish(),
  labeling_cost: costSchema.nullish(),
  freight_cost: costSchema.nullish(),
  other_cost: costSchema.nullish(),
  notes: z.string().trim().max(2000, "Use at most 2,000 characters").nullish(),
});

/**
 * Used to add up a SKU's usual extra cost. The projected cost in rows.ts lists the same four
 * fields separately, so a new kind of cost has to be added there too.
 */
export const EXTRA_COSTS = ["prep_cost", "labeling_cost", "freight_cost", "other_cost"] as const;

export type SkuSettings = z.output<typeof skuSettingsSchema> & { hidden?: boolean };

interface StoredSettings extends SkuSettings {
  /** When each setting was changed and, if it came from a file, when the file was exported. */
  changed?: Partial<Record<string, { at: number; exported?: number }>>;
}

/**
 * With these defaults, a SKU is due for reordering when its stock and inbound units last 28 days
 * or less, and the quantity is meant to cover 81 days.
 */
export const getPlanSettings = defineState(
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
export const getSkuSettings = defineState(
  "inventory.sku-settings",
  (workspace: Workspace) =>
    new Map<string, StoredSettings>(
      workspace.sample ? getAccount(workspace).skus.filter(isSeeded).flatMap(createSampleSettings) : [],
    ),
);

/** Returns what a unit of this SKU usually costs on top of the supplier's price. */
export function getUsualExtraCost(workspace: Workspace, sku: string): Cents {
  const ownSettings = getSkuSettings(workspace).get(sku);
  // SKUs without settings and costs that are missing or cleared count as 0.
  return sumBy(EXTRA_COSTS, (key) => toWholeCents(ownSettings?.[key] ?? 0));
}

/**
 * Changes a SKU's settings. Null clears a setting, and missing ones stay the same. An imported file doesn't overwrite
 * settings that were changed after its export. Returns whether any were skipped for that reason.
 */
export function changeSkuSettings(
  workspace: Workspace,
  sku: string,
  change: SkuSettings,
  exportedAt?: number,
) {
  const settingsBySku = getSkuSettings(workspace);
  // Separates the timestamps from the values, so that they can be merged on their own when the
  // entry is stored again.
  const { changed: lastChanges, ...ownSettings } = settingsBySku.get(sku) ?? {};
  const at = workspace.clock.now();
  // A value equal to the stored one isn't a change, so it keeps its old timestamp and can't count
  // as skipped.
  const changedEntries = Object.entries(change).filter(
    ([name, value]) => value !== undefined && value !== ownSettings[name as keyof SkuSettings],
  );
  // If a setting was changed at 10:00, a file exported at 9:00 can't overwrite it, but one
  // exported at 11:00 can. Changes without an export time are always accepted.
  const acceptedEntries = changedEntries.filter(([name]) => {
    const lastChange = lastChanges?.[name];
    if (!lastChange || exportedAt === undefined) return true;
    // An import is recorded later than its file's export, so the time alone would block a second
    // import of the same file.
    const isFromSameFile = lastChange.exported === exportedAt;
    return isFromSameFile || lastChange.at <= exportedAt;
  });
  // A direct change has no export time. It therefore ends the link to an earlier file, and
  // importing that file again no longer overwrites the setting.
  const timestamps = exportedAt === undefined ? { at } : { at, exported: exportedAt };
  settingsBySku.set(sku, {
    ...ownSettings,
    ...Object.fromEntries(acceptedEntries),
    changed: { ...lastChanges, ...Object.fromEntries(acceptedEntries.map(([name]) => [name, timestamps])) },
  });
  return acceptedEntries.length < changedEntries.length;
}

/**
 * Returns a list with one entry or none, so that flatMap drops the SKUs without settings.
 */
function createSampleSettings({ name: sku, story, lots, offer }: Sku): [string, SkuSettings][] {
  if (!offer) return [];
  if (story === "removed") return [[sku, { hidden: true, notes: "Discontinued by the brand." }]];
  const rng = createRandom(`source of ${sku}`);
  // SKUs with the "no-cost" story always get a source. Of the others, about 35% get no settings.
  if (story !== "no-cost" && rng.chance(0.35)) return [];
  const lot = lots.at(-1);
  const supplier = SUPPLIERS.find(({ name }) => name === lot?.supplier) ?? rng.pick(SUPPLIERS);
  // The supplier's price is the landed cost without the extras. If there is no lot, 30% of the
  // selling price stands in for it.
  const unitPrice = lot ? lot.landed - lot.extra : offer.price * 0.3;
  const pickSometimes = <Value>(chance: number, values: Value[]) =>
    rng.chance(chance) ? rng.pick(values) : null;
  // The source price varies around the last purchase: 10.00 becomes something between 9.60 and
  // 11.40. All of the lot's extra cost is entered as freight, and an extra cost of 0 becomes null.
  const settings: SkuSettings = {
    source_name: supplier.name,
    source_url: pickSometimes(0.6, [`https://shop.example.com/item/${sku.toLowerCase()}`]),
    source_price: centsToAmount(unitPrice * rng.between(0.96, 1.14)),
    coupon_pct: pickSometimes(0.2, ["5", "10", "15"]),
    cashback_pct: pickSometimes(0.3, ["1.5", "2", "5"]),
    gift_card_pct: pickSometimes(0.1, ["4", "7.5"]),
    roi_target_pct: pickSometimes(0.5, ["30", "35", "50"]),
    lead_days: pickSometimes(0.25, [supplier.leadDays]),
    freight_cost: lot?.extra ? centsToAmount(lot.extra) : null,
  };
  return [[sku, settings]];
}
