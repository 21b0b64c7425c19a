/*
 * Validates the input for seller tracking: names, notes, tags and preferences. It also has helpers
 * that find the seller in a path and turn a table's keys into an enum. Most numeric limits come
 * from `PREF_BOUNDS` through one range check, which supplies both the test and its message. Blank
 * names and notes become null, whereas a blank tag is rejected.
 */
import { z } from "zod";
import type { StorefrontPrefs } from "#core/api/records/seller-tracking.ts";
import { CHECK_INTERVALS, type NumberPref, PREF_BOUNDS } from "#features/seller-tracking/storefront-prefs.ts";
import { decimal } from "#service/kernel/fields.ts";
import { requireFound } from "#service/kernel/refusal.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getTracking } from "./tracked.ts";

export const MAX_NAME_LENGTH = 120;

/**
 * Trimming comes first, so surrounding spaces don't count towards the limit.
 */
export const sellerNameSchema = z
  .string()
  .trim()
  .max(MAX_NAME_LENGTH)
  .nullable()
  .transform((name) => name || null);
/**
 * Trimming only tests for blank notes. Other notes are kept exactly as typed, and their outer
 * spaces count towards the limit.
 */
export const sellerNotesSchema = z
  .string()
  .max(10_000)
  .nullable()
  .transform((notes) => (notes?.trim() ? notes : null));
export const sellerTagsSchema = z.array(z.string().trim().min(1).max(200)).max(100);

/**
 * Returns the two arguments of `refine`, and `as const` keeps them a tuple so that they can be
 * spread. Both bounds are allowed. `Number` also accepts numeric strings, and a value that
 * converts to NaN fails both comparisons.
 */
function createRangeCheck(name: NumberPref, valueType: string) {
  const [min, max] = PREF_BOUNDS[name];
  return [
    (value: unknown) => Number(value) >= min && Number(value) <= max,
    `Enter ${valueType} from ${min} to ${max}.`,
  ] as const;
}
/**
 * `z.int` comes first, so a fraction gets its own message instead of the one about the range.
 */
const createIntegerPrefSchema = (name: NumberPref) =>
  z.int("Enter a whole number.").refine(...createRangeCheck(name, "a whole number"));
const createDecimalPrefSchema = (name: NumberPref) => decimal.refine(...createRangeCheck(name, "a number"));

/** Accepts any subset of the preferences. */
export const partialPrefsSchema = z
  .object({
    interval_hours: z
      .number()
      .refine((hours) => CHECK_INTERVALS.has(hours), "Check every 24, 48, 72 or 168 hours."),
    alert_new_listing: z.boolean(),
    alert_new: z.boolean(),
    alert_removed: z.boolean(),
    alert_price: z.boolean(),
    alert_count: z.boolean(),
    alert_mix: z.boolean(),
    alert_resumed: z.boolean(),
    new_listing_days: createIntegerPrefSchema("new_listing_days"),
    price_change_pct: createDecimalPrefSchema("price_change_pct"),
    price_change_min_usd: createDecimalPrefSchema("price_change_min_usd"),
    count_change_min: createIntegerPrefSchema("count_change_min"),
    count_change_pct: z.number().refine(...createRangeCheck("count_change_pct", "a number")),
    mix_shift_points: z.number().refine(...createRangeCheck("mix_shift_points", "a number")),
    inactive_days: createIntegerPrefSchema("inactive_days"),
    removal_confirmations: createIntegerPrefSchema("removal_confirmations"),
    enrich_new_limit: createIntegerPrefSchema("enrich_new_limit"),
    enrich_backfill_limit: createIntegerPrefSchema("enrich_backfill_limit"),
    price_watch_limit: createIntegerPrefSchema("price_watch_limit"),
    in_app: z.boolean(),
    desktop: z.boolean(),
    email: z.boolean(),
    max_notifications_per_day: createIntegerPrefSchema("max_notifications_per_day"),
  } satisfies Record<keyof StorefrontPrefs, z.ZodType>)
  .partial();

/** Returns the seller whose ID is in the path. */
export const requireSeller = ({ workspace, params }: { workspace: Workspace; params: { id: string } }) =>
  requireFound(getTracking(workspace).sellers.get(params.id), "This seller isn't tracked.");

/**
 * `z.enum` needs a type with at least one key, which `Object.keys` doesn't express. The cast
 * supplies it, so the table mustn't be empty.
 */
export const createKeySchema = <Key extends string>(table: Record<Key, unknown>) =>
  z.enum(Object.keys(table) as [Key, ...Key[]]);
