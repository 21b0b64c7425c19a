import { ArrowDown, ArrowUp } from "lucide-react";
import type { MoverMetric, ProfitMover, ProfitSales } from "#core/api/records/business-analytics.ts";
import { dotted, formatInteger } from "#shared/format.ts";
import { SegmentSwitch } from "#ui/controls/segment-switch.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { formatFigure, formatKpiDeltaPct } from "../profit-format.ts";
import { SALES_LIST, SalesRow } from "./sales-row.tsx";

const MOVER_METRICS = [
  { value: "revenue", label: "Revenue" },
  { value: "net_profit", label: "Profit" },
  { value: "units", label: "Units" },
] as const;

const WORDS = byLayout(
  {
    descriptionEnd: ", by product.",
    gainers: { title: "Biggest gains", none: "Nothing grew against the comparison." },
    decliners: { title: "Biggest drops", none: "Nothing fell against the comparison." },
    leftOut: (_count: number): string =>
      "products are left out because their profit is unknown (a sold unit has no cost).",
  },
  {
    descriptionEnd: "",
    gainers: { title: "Biggest gains", none: "Nothing grew against the comparison period." },
    decliners: { title: "Biggest declines", none: "Nothing declined against the comparison period." },
    leftOut: (count) =>
      `${count === 1 ? "product is" : "products are"} left out because their profit is unknown (a sold unit without a cost).`,
  },
);

const SIDES = {
  gainers: { Arrow: ArrowUp, color: "text-positive" },
  decliners: { Arrow: ArrowDown, color: "text-negative" },
};
type Side = keyof typeof SIDES;

interface MoversPanelProps {
  answer: ProfitSales;
  metric: MoverMetric;
  onMetric: (metric: MoverMetric) => void;
}

export const MoversPanel = ({ answer, metric, onMetric }: MoversPanelProps) => (
  <Panel
    title="Top movers"
    titleId="pa-sales-movers"
    description={`${answer.period.label} against ${answer.comparison.label}${WORDS.descriptionEnd}`}
    actions={<SegmentSwitch label="Movers by" options={MOVER_METRICS} value={metric} onChange={onMetric} />}
  >
    <div className="grid gap-x-10 gap-y-5 @4xl:grid-cols-2">
      <MoversList answer={answer} side="gainers" />
      <MoversList answer={answer} side="decliners" />
    </div>
    {answer.movers_excluded > 0 && (
      <p className="mt-3 text-ink-3 text-label">
        {formatInteger(answer.movers_excluded)} {WORDS.leftOut(answer.movers_excluded)}
      </p>
    )}
  </Panel>
);

function MoversList({ answer, side }: { answer: ProfitSales; side: Side }) {
  const { title, none } = WORDS[side];
  const { Arrow, color } = SIDES[side];
  // Use the metric of the loaded data, because the newly selected one may still be loading.
  const format = (value: unknown) =>
    formatFigure(answer.metric === "units" ? "count" : "money", value, answer.provenance.currency) ??
    "Unknown";
  return (
    <div>
      <h3 className={`mb-1 flex items-center gap-1.5 font-medium text-label ${color}`}>
        <Arrow aria-hidden="true" className="size-3.5" />
        {title}
      </h3>
      {answer[side].length === 0 ? (
        <p className="py-2 text-copy text-ink-3">{none}</p>
      ) : (
        <ol aria-label={title} data-testid={side} className={SALES_LIST}>
          {answer[side].map((mover) => (
            <Mover key={mover.key} mover={mover} side={side} format={format} />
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

const rowOf = ({ image_url, title, label, sku, asin }: ProfitMover, values: string) => ({
  testId: "mover",
  image: image_url,
  name: title ?? label,
  detail: dotted(sku, asin, values),
});

function SleekMover({ mover, format }: MoverProps) {
  const change = Number(mover.delta_abs ?? 0);
  const percent = formatKpiDeltaPct(mover.delta_pct);
  return (
    <SalesRow {...rowOf(mover, `was ${format(mover.previous)}`)}>
      <span className="font-medium">{format(mover.current)}</span>
      <span className={`text-meta ${change < 0 ? "text-negative" : "text-positive"}`}>
        {change < 0 ? "−" : "+"}
        {format(Math.abs(change))}
        {percent && ` (${percent})`}
      </span>
    </SalesRow>
  );
}

function AuraMover({ mover, side, format }: MoverProps) {
  const { Arrow, color } = SIDES[side];
  const percent = formatKpiDeltaPct(mover.delta_pct);
  return (
    <SalesRow {...rowOf(mover, `${format(mover.previous)}\u00a0→\u00a0${format(mover.current)}`)}>
      <span className={`flex items-center gap-1 font-medium text-label ${color}`}>
        <Arrow aria-hidden="true" className="size-3" />
        {Number(mover.delta_abs) > 0 && "+"}
        {mover.delta_abs != null && format(mover.delta_abs)}
        {percent && `\u00a0(${percent})`}
      </span>
    </SalesRow>
  );
}

const Mover = byLayout(SleekMover, AuraMover);
