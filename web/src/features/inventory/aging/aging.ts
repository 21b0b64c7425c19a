/*
 * Holds the age buckets and the calculations behind the aging page. The bucket keys are both field
 * names of a row and bucket names in the report's totals, so one list serves the table columns and
 * `getBucketEntries`. Numbers pass through `toNumberOrNull`, which keeps unknown values apart from
 * zero when summing and sorting.
 */
import type { AgingReport, AgingRow } from "#core/api/records/inventory.ts";
import { sum } from "#shared/arithmetic.ts";
import { toNumberOrNull } from "#shared/format.ts";
import { compareCharacterCodes, sortMissingLast } from "#ui/table/sort-missing-last.ts";
import type { Sort } from "../data/rows.ts";

/**
 * The order, youngest to oldest, is the display order. `as const` keeps the keys as literal types,
 * so they can index an AgingRow.
 */
export const AGE_BUCKETS = [
  { key: "age_0_90", label: "0–90 days", short: "0–90", severity: "fresh" },
  { key: "age_91_180", label: "91–180 days", short: "91–180", severity: "ok" },
  { key: "age_181_270", label: "181–270 days", short: "181–270", severity: "aged" },
  { key: "age_271_365", label: "271–365 days", short: "271–365", severity: "aged" },
  { key: "age_365_plus", label: "Over 365 days", short: "365+", severity: "old" },
] as const;

export const AGING_NOTES = [
  "Units by age come from Amazon's FBA inventory planning report; the buckets add up to the units ready to sell.",
  "Value over 180 days = units aged 181 days or more × the SKU's latest buy cost (unit cost + extra per-unit costs).",
  "Storage next month is Amazon's own per-SKU estimate; the total adds up the SKUs Amazon estimated.",
];

/** `total` is null if none of the values is known. */
function sumKnownValues(values: readonly unknown[]) {
  // For example, 4, null and 6 give a total of 10 with a `missingCount` of 1.
  const knownValues = values.map(toNumberOrNull).filter((value) => value !== null);
  return {
    total: knownValues.length > 0 ? sum(knownValues) : null,
    missingCount: values.length - knownValues.length,
  };
}

export const sumStorageCosts = (rows: readonly AgingRow[]) =>
  sumKnownValues(rows.map((row) => row.est_storage_cost_next_month));

export const countAgedUnits = (row: AgingRow) =>
  sumKnownValues([row.age_181_270, row.age_271_365, row.age_365_plus]).total;

export const getBucketEntries = (totals: AgingReport["buckets"]) =>
  AGE_BUCKETS.map((bucket) => {
    // A bucket absent from the totals still gets an entry, with 0 units, `isKnown` false and
    // `isPartial` true.
    const total = totals.find((it) => it.bucket === bucket.key);
    const isKnown = total?.units != null;
    return {
      ...bucket,
      units: total?.units ?? 0,
      isKnown,
      isPartial: !isKnown || !total.complete,
      value: toNumberOrNull(total?.value),
    };
  });

export const isTextColumn = (key: keyof AgingRow) => key === "seller_sku" || key === "product_name";

/**
 * Text ignores case, and an empty name becomes null so that it sorts with the missing values.
 */
export const sortAgingRows = (rows: readonly AgingRow[], { key, dir }: Sort<keyof AgingRow>) =>
  sortMissingLast(
    rows,
    (row) => (isTextColumn(key) ? row[key]?.toLowerCase() || null : toNumberOrNull(row[key])),
    dir,
    compareCharacterCodes,
  );
