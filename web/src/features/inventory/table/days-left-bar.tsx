import type { InventoryRow } from "#core/api/records/inventory.ts";
import { Figure } from "#ui/display/figure.tsx";
import { mergeClasses } from "#ui/merge-classes.ts";
import { getStatusDisplay } from "../data/inventory-texts.ts";
import { calculateDaysLeftBar } from "./days-left.ts";

const TONE_STYLES = {
  late: { figure: "negative", text: "text-negative", fill: "bg-negative" },
  soon: { figure: "caution", text: "text-warning", fill: "bg-warning" },
  ok: { figure: "neutral", text: "", fill: "bg-accent" },
} as const;

/** Shows how long the stock will last, compared with the reorder point and full cover. */
export function DaysLeftBar({ row, size = "sm" }: { row: InventoryRow; size?: "sm" | "lg" }) {
  if (row.days_left === null) {
    return (
      <span title={getStatusDisplay(row).description} className="text-ink-3">
        {row.status === "no_sales" ? "No pace yet" : row.status === "deleted" ? "None" : "Unknown"}
      </span>
    );
  }
  const { reorderPoint, fullCover, fill, notch, tone, text } = calculateDaysLeftBar(row.days_left, row);
  const label = `${text} days left; reorder point ${reorderPoint} days`;
  const renderBar = (sizeClass: string) => (
    <span
      role="img"
      aria-label={label}
      title={label}
      className={`relative block rounded-pill bg-ink/10 ${sizeClass}`}
    >
      <span
        className={`block h-full rounded-pill duration-500 motion-safe:transition-[width] ${TONE_STYLES[tone].fill}`}
        style={{ width: `${fill}%` }}
      />
      <span className="absolute -inset-y-0.5 w-px bg-ink-2" style={{ left: `${notch}%` }} />
    </span>
  );

  return size === "sm" ? (
    <span className="flex items-center gap-2.5">
      <span className={mergeClasses("min-w-8 text-right tabular-nums", TONE_STYLES[tone].text)}>{text}</span>
      {renderBar("h-1.5 w-20 shrink-0 @max-5xl/table:hidden")}
    </span>
  ) : (
    <div className="grid gap-2">
      <Figure size="hero" tone={TONE_STYLES[tone].figure} value={text} suffix="days of stock" />
      {renderBar("h-2.5")}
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
