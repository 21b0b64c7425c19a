import { z } from "zod";
import type { StorefrontPrefs } from "#core/api/records/seller-tracking.ts";
import { CHECK_INTERVALS, type NumberPref, PREF_BOUNDS } from "#features/seller-tracking/storefront-prefs.ts";
import { decimal } from "#service/kernel/fields.ts";
import { found } from "#service/kernel/refusal.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { trackingOf } from "./tracked.ts";

export const NAME_LENGTH = 120;

export const sellerName = z
  .string()
  .trim()
  .max(NAME_LENGTH)
  .nullable()
  .transform((name) => name || null);
export const sellerNotes = z
  .string()
  .max(10_000)
  .nullable()
  .transform((notes) => (notes?.trim() ? notes : null));
export const sellerTags = z.array(z.string().trim().min(1).max(200)).max(100);

function bounded(name: NumberPref, what: string) {
  const [least, most] = PREF_BOUNDS[name];
  return [
    (value: unknown) => Number(value) >= least && Number(value) <= most,
    `Enter ${what} from ${least} to ${most}.`,
  ] as const;
}
const whole = (name: NumberPref) => z.int("Enter a whole number.").refine(...bounded(name, "a whole number"));
const amount = (name: NumberPref) => decimal.refine(...bounded(name, "a number"));

/** Accepts any subset of the preferences. */
export const somePrefs = z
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
    new_listing_days: whole("new_listing_days"),
    price_change_pct: amount("price_change_pct"),
    price_change_min_usd: amount("price_change_min_usd"),
    count_change_min: whole("count_change_min"),
    count_change_pct: z.number().refine(...bounded("count_change_pct", "a number")),
    mix_shift_points: z.number().refine(...bounded("mix_shift_points", "a number")),
    inactive_days: whole("inactive_days"),
    removal_confirmations: whole("removal_confirmations"),
    enrich_new_limit: whole("enrich_new_limit"),
    enrich_backfill_limit: whole("enrich_backfill_limit"),
    price_watch_limit: whole("price_watch_limit"),
    in_app: z.boolean(),
    desktop: z.boolean(),
    email: z.boolean(),
    max_notifications_per_day: whole("max_notifications_per_day"),
  } satisfies Record<keyof StorefrontPrefs, z.ZodType>)
  .partial();

/** Returns the seller whose ID is in the path. */
export const sellerAt = ({ workspace, params }: { workspace: Workspace; params: { id: string } }) =>
  found(trackingOf(workspace).sellers.get(params.id), "This seller isn't tracked.");

export const keyOf = <Key extends string>(table: Record<Key, unknown>) =>
  z.enum(Object.keys(table) as [Key, ...Key[]]);
