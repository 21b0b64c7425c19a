/*
 * Shows the products that gained and lost the most against the comparison period, in two lists
 * side by side. The metric switch reports a choice to the parent, and the rows come from the sales
 * data passed in, so the lists change when new data arrives. The side name ties everything
 * together: it picks the texts, the arrow and colour, and the list within the sales data. Each
 * layout has its own row component, and both share the name, image and detail line from
 * getRowProps.
 */
import { ArrowDown, ArrowUp } from "lucide-react";
import type { MoverMetric, ProfitMover, ProfitSales } from "#core/api/records/business-analytics.ts";
import { formatInteger, joinWithDots } from "#shared/format.ts";
import { SegmentSwitch } from "#ui/controls/segment-switch.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { formatFigure, formatKpiDeltaPct } from "../profit-format.ts";
import { SALES_LIST_STYLE, SalesRow } from "./sales-row.tsx";

const MOVER_METRICS = [
  { value: "revenue", label: "Revenue" },
  { value: "net_profit", label: "Profit" },
  { value: "units", label: "Units" },
] as const;

const TEXTS = byLayout(
  {
    descriptionEnd: ", by product.",
    gainers: { title: "Biggest gains", emptyMessage: "Nothing grew against the comparison." },
    decliners: { title: "Biggest drops", emptyMessage: "Nothing fell against the comparison." },
    // The panel prints the number itself, so this text and its counterpart in the other layout
    // begin right after it.
    describeExcluded: (_count: number): string =>
      "products are left out because their profit is unknown (a sold unit has no cost).",
  },
  {
    descriptionEnd: "",
    gainers: { title: "Biggest gains", emptyMessage: "Nothing grew against the comparison period." },
    decliners: { title: "Biggest declines", emptyMessage: "Nothing declined against the comparison period." },
    describeExcluded: (count) =>
      `${count === 1 ? "product is" : "products are"} left out because their profit is unknown (a sold unit without a cost).`,
  },
);

/**
 * The keys must match the list names in ProfitSales and the keys in TEXTS, since MoversList looks
 * up all three with the same side.
 */
const SIDE_STYLES = {
  gainers: { Arrow: ArrowUp, color: "text-positive" },
  decliners: { Arrow: ArrowDown, color: "text-negative" },
};
type Side = keyof typeof SIDE_STYLES;

interface MoversPanelProps {
  sales: ProfitSales;
  /**
   * The metric selected in the switch. It can be ahead of sales.metric, which belongs to the
   * loaded rows.
   */
  metric: MoverMetric;
  onMetricChange: (metric: MoverMetric) => void;
}

export const MoversPanel = ({ sales, metric, onMetricChange }: MoversPanelProps) => (
  <Panel
    title="Top movers"
    titleId="pa-sales-movers"
    description={`${sales.period.label} against ${sales.comparison.label}${TEXTS.descriptionEnd}`}
    actions={
      <SegmentSwitch label="Movers by" options={MOVER_METRICS} value={metric} onChange={onMetricChange} />
    }
  >
    <div className="grid gap-x-10 gap-y-5 @4xl:grid-cols-2">
      <MoversList sales={sales} side="gainers" />
      <MoversList sales={sales} side="decliners" />
    </div>
    {sales.movers_excluded > 0 && (
      <p className="mt-3 text-ink-3 text-label">
        {formatInteger(sales.movers_excluded)} {TEXTS.describeExcluded(sales.movers_excluded)}
      </p>
    )}
  </Panel>
);

/**
 * Rows appear in the order in which the data lists them. The formatter is built once here and
 * handed to each row, and its "Unknown" fallback ensures that rows always get a string.
 */
function MoversList({ sales, side }: { sales: ProfitSales; side: Side }) {
  const { title, emptyMessage } = TEXTS[side];
  const { Arrow, color } = SIDE_STYLES[side];
  // Use the metric of the loaded data, because the newly selected one may still be loading.
  const format = (value: unknown) =>
    formatFigure(sales.metric === "units" ? "count" : "money", value, sales.provenance.currency) ?? "Unknown";
  return (
    <div>
      <h3 className={`mb-1 flex items-center gap-1.5 font-medium text-label ${color}`}>
        <Arrow aria-hidden="true" className="size-3.5" />
        {title}
      </h3>
      {sales[side].length === 0 ? (
        <p className="py-2 text-copy text-ink-3">{emptyMessage}</p>
      ) : (
        <ol aria-label={title} data-testid={side} className={SALES_LIST_STYLE}>
          {sales[side].map((mover) => (
            <MoverRow key={mover.key} mover={mover} side={side} format={format} />
          ))}
        </ol>
      )}
    </div>
  );
}

interface MoverProps {
  mover: ProfitMover;
  side: Side;
  format: (value: unknown) => string;
}

/**
 * The two layouts word the earlier and current values differently, so they pass that text in and
 * it goes last in the detail line.
 */
const getRowProps = ({ image_url, title, label, sku, asin }: ProfitMover, valuesText: string) => ({
  testId: "mover",
  image: image_url,
  name: title ?? label,
  detail: joinWithDots(sku, asin, valuesText),
});

function SleekMover({ mover, format }: MoverProps) {
  // The sign is written separately from the amount, so the amount is formatted without one. A
  // change of −120 gives "−" followed by the text for 120. The colour follows this sign, not the
  // side of the list.
  const change = Number(mover.delta_abs ?? 0);
  // Already carries its own sign. If it is null, the brackets are left out as well.
  const percent = formatKpiDeltaPct(mover.delta_pct);
  return (
    <SalesRow {...getRowProps(mover, `was ${format(mover.previous)}`)}>
      <span className="font-medium">{format(mover.current)}</span>
      <span className={`text-meta ${change < 0 ? "text-negative" : "text-positive"}`}>
        {change < 0 ? "−" : "+"}
        {format(Math.abs(change))}
        {percent && ` (${percent})`}
      </span>
    </SalesRow>
  );
}

/**
 * Here the colour and arrow come from the side. The amount is formatted with its sign, so a
 * negative one brings its own minus and only a positive one needs a "+" added. A missing change
 * shows no amount at all. The non-breaking spaces keep the earlier value, the arrow and the
 * current value on one line.
 */
function AuraMover({ mover, side, format }: MoverProps) {
  const { Arrow, color } = SIDE_STYLES[side];
  const percent = formatKpiDeltaPct(mover.delta_pct);
  return (
    <SalesRow {...getRowProps(mover, `${format(mover.previous)}\u00a0→\u00a0${format(mover.current)}`)}>
      <span className={`flex items-center gap-1 font-medium text-label ${color}`}>
        <Arrow aria-hidden="true" className="size-3" />
        {Number(mover.delta_abs) > 0 && "+"}
        {mover.delta_abs != null && format(mover.delta_abs)}
        {percent && `\u00a0(${percent})`}
      </span>
    </SalesRow>
  );
}

/**
 * Both variants take the same MoverProps, so MoversList can render either without knowing the
 * layout.
 */
const MoverRow = byLayout(SleekMover, AuraMover);
