/*
 * Draws stock by age, one row per bucket with a bar, a unit count and a value at cost.
 * `getBucketEntries` prepares the entries that the rows, the total and the footnotes share, and
 * the largest bucket sets the scale of the bars. Gaps in the data stay visible: a partial count
 * reads as "at least", a missing value as a dash, and notes below explain both.
 */
import type { AgeBucket, AgingReport } from "#core/api/records/inventory.ts";
import { sumBy } from "#shared/arithmetic.ts";
import { formatInteger } from "#shared/format.ts";
import { useMoneyFormatter } from "#ui/money/money-currency.tsx";
import { AGE_BUCKETS, getBucketEntries } from "./aging.ts";

/**
 * A full record, so a new `AgeBucket` doesn't compile until it has a colour. The class names are
 * written out because Tailwind finds them by scanning the source text.
 */
const BAR_COLORS: Record<AgeBucket, string> = {
  age_0_90: "bg-chart-1",
  age_91_180: "bg-chart-1/55",
  age_181_270: "bg-warning/60",
  age_271_365: "bg-warning",
  age_365_plus: "bg-negative",
};

/**
 * Shared by the header and the rows to keep their columns aligned. Alignment goes by position,
 * from the third child on, so the header's empty second span has to stay.
 */
const ROW_CLASS = "grid grid-cols-[7rem_minmax(0,1fr)_5rem_7rem] items-center gap-x-4 *:nth-[n+3]:text-right";

type BucketEntry = ReturnType<typeof getBucketEntries>[number];

/** This and `formatValue` return the text in the row, and the one for screen readers. */
function formatUnits({ units, isKnown, isPartial }: BucketEntry) {
  // Comes first, so that an unknown bucket doesn't present its `units` as a count.
  if (!isKnown) return { text: "Unknown", label: "unknown" };
  const count = formatInteger(units);
  // A partial bucket with 40 known units shows "40+" and is read as "at least 40".
  return isPartial ? { text: `${count}+`, label: `at least ${count}` } : { text: count, label: count };
}

/**
 * The labels bring their own comma, because the row appends them directly after "units".
 */
function formatValue({ units, value }: BucketEntry, formatMoney: ReturnType<typeof useMoneyFormatter>) {
  // Compared with null, so that a value of 0 still appears as an amount.
  if (value !== null) return { text: formatMoney(value), label: `, ${formatMoney(value)} at cost` };
  // Without a value, a bucket with stock gets a dash and an empty one stays blank.
  return units > 0 ? { text: "—", label: ", value unknown" } : { text: null, label: "" };
}

function AgeBucketRow({ entry, maxUnits }: { entry: BucketEntry; maxUnits: number }) {
  const { key, label, severity, units } = entry;
  const unitsTexts = formatUnits(entry);
  const valueTexts = formatValue(entry, useMoneyFormatter());
  // With 1 unit against a maximum of 1,000 the bar would be 0.1% wide, so `minWidth` keeps it at 3
  // pixels. An empty bucket gets no bar.
  return (
    <li aria-label={`${label}: ${unitsTexts.label} units${valueTexts.label}`} className={ROW_CLASS}>
      <span className={severity === "old" ? "font-medium text-negative" : "text-ink-2"}>{label}</span>
      <span className="h-2.5 rounded-pill bg-well">
        <span
          className={`block h-full rounded-pill ${BAR_COLORS[key]}`}
          style={{ width: `${(units / maxUnits) * 100}%`, minWidth: units > 0 ? 3 : 0 }}
        />
      </span>
      <span className="tabular-nums">{unitsTexts.text}</span>
      <span className="text-ink-2 tabular-nums">{valueTexts.text}</span>
    </li>
  );
}

export function AgeBucketChart({ buckets }: Pick<AgingReport, "buckets">) {
  const entries = getBucketEntries(buckets);
  // The 1 prevents a division by zero: if all buckets are empty, the bars are 0% wide instead of
  // NaN.
  const maxUnits = Math.max(1, ...entries.map(({ units }) => units));
  const total = sumBy(entries, ({ units }) => units);
  const isIncomplete = entries.some(({ isPartial }) => isPartial);
  // A partial bucket counts even with 0 known units, since it may hold stock that wasn't reported.
  // A complete, empty bucket needs no value and so no note.
  const hasUnknownValue = entries.some(
    ({ units, isPartial, value }) => value === null && (units > 0 || isPartial),
  );
  // Buckets that `AGE_BUCKETS` doesn't list appear under their raw name below the chart instead of
  // being dropped.
  const otherBuckets = buckets.filter(({ bucket }) => !AGE_BUCKETS.some(({ key }) => key === bucket));

  // Conditions that are false render nothing, so without notes the last wrapper has no children
  // and `empty:hidden` removes its margin too.
  return (
    <figure className="grid gap-2 text-copy">
      <figcaption className="text-ink-2">
        {isIncomplete && "At least "}
        {formatInteger(total)} units across {entries.filter(({ units }) => units > 0).length} age buckets.
      </figcaption>
      <div aria-hidden="true" className={`${ROW_CLASS} text-ink-3 text-label`}>
        <span>Age</span>
        <span />
        <span>Units</span>
        <span>Value at cost</span>
      </div>
      <ul aria-label="Units by inventory age" className="grid gap-2">
        {entries.map((entry) => (
          <AgeBucketRow key={entry.key} entry={entry} maxUnits={maxUnits} />
        ))}
      </ul>
      <div className="mt-1 text-ink-3 text-label empty:hidden">
        {isIncomplete && (
          <p>
            + marks a bucket where Amazon didn't report every SKU's units: the figure adds up the known ones.
          </p>
        )}
        {hasUnknownValue && (
          <p>Value at cost is unknown until every SKU with stock in a bucket has a buy cost.</p>
        )}
        {otherBuckets.length > 0 && (
          <ul aria-label="Other buckets">
            {otherBuckets.map(({ bucket, units }) => (
              <li key={bucket}>
                {bucket}: {formatInteger(units) ?? "Unknown"}
              </li>
            ))}
          </ul>
        )}
      </div>
    </figure>
  );
}
