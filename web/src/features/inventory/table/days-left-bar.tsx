/*
 * Draws how long a row's stock will last, as a compact table cell and as a large figure with a
 * scale. Both variants take their numbers from `calculateDaysLeftBar` and share `Bar`, so they
 * show the same fill, notch and tone for a row. A row without a days-left value gets a short text
 * instead of a bar.
 */
import type { InventoryRow } from "#core/api/records/inventory.ts";
import { Figure } from "#ui/display/figure.tsx";
import { mergeClasses } from "#ui/merge-classes.ts";
import { getStatusDisplay } from "../data/inventory-texts.ts";
import { calculateDaysLeftBar } from "./days-left.ts";

/**
 * The keys are the tones that `calculateDaysLeftBar` returns. Class names are written out in full
 * because Tailwind finds them by scanning the source text.
 */
const TONE_STYLES = {
  late: { figure: "negative", text: "text-negative", fill: "bg-negative" },
  soon: { figure: "caution", text: "text-warning", fill: "bg-warning" },
  ok: { figure: "neutral", text: "", fill: "bg-accent" },
} as const;

type DaysLeft = ReturnType<typeof calculateDaysLeftBar>;

/**
 * `fill` and `notch` are percentages of the same width, so they can be compared by eye. With 20
 * lead days, 40 target days and 5 alert days, the reorder point is 25 and full cover is 60. At 30
 * days the fill is 50% and passes the notch at about 42%, and the tone is "ok".
 */
function Bar({ daysLeft, className }: { daysLeft: DaysLeft; className: string }) {
  const { text, reorderPoint, tone, fill, notch } = daysLeft;
  // Carries the whole meaning for screen readers, because `role="img"` hides what is inside the
  // bar.
  const label = `${text} days left; reorder point ${reorderPoint} days`;
  return (
    <span
      role="img"
      aria-label={label}
      title={label}
      className={`relative block rounded-pill bg-ink/10 ${className}`}
    >
      <span
        className={`block h-full rounded-pill duration-500 motion-safe:transition-[width] ${TONE_STYLES[tone].fill}`}
        style={{ width: `${fill}%` }}
      />
      <span className="absolute -inset-y-0.5 w-px bg-ink-2" style={{ left: `${notch}%` }} />
    </span>
  );
}

/**
 * Statuses without an entry fall back to "Unknown".
 */
const UNKNOWN_TEXTS: Partial<Record<InventoryRow["status"], string>> = {
  no_sales: "No pace yet",
  deleted: "None",
};

const UnknownDaysLeft = ({ row }: { row: InventoryRow }) => (
  <span title={getStatusDisplay(row).description} className="text-ink-3">
    {UNKNOWN_TEXTS[row.status] ?? "Unknown"}
  </span>
);

/** Shows how long the stock will last, compared with the reorder point and full cover. */
export function DaysLeftBar({ row }: { row: InventoryRow }) {
  // Only null counts as unknown. A value of 0 goes on to the bar, where the fill is kept to at
  // least 3% so that a sliver stays visible.
  if (row.days_left === null) return <UnknownDaysLeft row={row} />;
  const daysLeft = calculateDaysLeftBar(row.days_left, row);
  return (
    <span className="flex items-center gap-2.5">
      <span className={mergeClasses("min-w-8 text-right tabular-nums", TONE_STYLES[daysLeft.tone].text)}>
        {daysLeft.text}
      </span>
      <Bar daysLeft={daysLeft} className="h-1.5 w-20 shrink-0 @max-5xl/table:hidden" />
    </span>
  );
}

/** Like `DaysLeftBar`, but large and with a scale. */
export function LargeDaysLeftBar({ row }: { row: InventoryRow }) {
  if (row.days_left === null) return <UnknownDaysLeft row={row} />;
  const daysLeft = calculateDaysLeftBar(row.days_left, row);
  // The outer labels start from the widths on either side of the notch, which puts the reorder
  // label close to it.
  const { text, tone, notch, reorderPoint, fullCover } = daysLeft;
  return (
    <div className="grid gap-2">
      <Figure size="hero" tone={TONE_STYLES[tone].figure} value={text} suffix="days of stock" />
      <Bar daysLeft={daysLeft} className="h-2.5" />
      <div className="flex gap-3 whitespace-nowrap text-ink-3 text-meta">
        <span style={{ flex: `1 1 ${notch}%` }}>Today</span>
        <span>Reorder at {reorderPoint} days</span>
        <span style={{ flex: `1 1 ${100 - notch}%` }} className="text-right">
          Full cover at {fullCover} days
        </span>
      </div>
    </div>
  );
}
