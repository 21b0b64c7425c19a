/*
 * Draws one profit result as three panels: the figures per unit, the highest buying cost with the
 * break-even points, and the split of the sale price. The panels keep no state and request
 * nothing. Each takes a ProfitResult, lets result-figures.ts turn it into rows, texts and tones,
 * and maps those to components and CSS classes. An unknown figure arrives as null and is replaced
 * by a reason or a note, not by a zero.
 */
import type { ReactNode } from "react";
import type { BuyingTargets, ProfitResult } from "#core/api/records/profit.ts";
import { formatCurrency, toNumberOrNull } from "#shared/format.ts";
import { StatCell, StatGrid } from "#ui/display/stat-grid.tsx";
import { StatusText, TONE_TEXT_CLASS, type Tone, toneOf } from "#ui/display/tone.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { mergeClasses } from "#ui/merge-classes.ts";
import { UnknownValue } from "#ui/overlay/explain.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { MaxCostNoneBadge } from "#ui/product/max-cost.tsx";
import { VerdictFigure } from "#ui/product/verdict-figure.tsx";
import { NotEnoughData } from "#ui/status/states.tsx";
import { PriceRibbon } from "../price-ribbon.tsx";
import { ProfitWarnings } from "../profit-breakdown.tsx";
import {
  breakEvenUnknownText,
  type CalcTargetRow,
  calcTargetRows,
  calcVerdict,
  maxCostDisplay,
  priceWaterfall,
  type WaterfallRow,
} from "./result-figures.ts";

/**
 * A target that isn't set shares the look of an unknown one, as neither is good or bad news.
 */
const TARGET_TONES: Record<CalcTargetRow["status"], Tone> = {
  pass: "pass",
  fail: "fail",
  unknown: "unknown",
  none: "unknown",
};

/**
 * The footnote about the minimum profit appears only when the profit is known and such a target is
 * set. The caller supplies the status as a finished node, so this panel needs no knowledge of the
 * request behind the result.
 */
export function ResultPerUnit({ result, status }: { result: ProfitResult; status: ReactNode }) {
  // The three rows have the same type, so the compiler wouldn't notice a changed order. It has to
  // match the tuple that calcTargetRows returns.
  const [profit, margin, roi] = calcTargetRows(result);
  const { verdict, text } = calcVerdict(result);
  return (
    <Panel title="Result per unit" description={status}>
      <VerdictFigure
        caption="Net profit per unit"
        value={profit.value}
        tone={profit.tone}
        unknownReason="Not enough inputs yet"
        verdict={verdict}
        verdictText={text}
        footnote={
          profit.value &&
          profit.status !== "none" && (
            <>
              Minimum profit:{" "}
              <StatusText tone={TARGET_TONES[profit.status]}>{profit.text.toLowerCase()}</StatusText>
            </>
          )
        }
      />
      <StatGrid cols={2} aria-label="Against your targets">
        <TargetCell row={margin} />
        <TargetCell row={roi} />
      </StatGrid>
      <ResultRibbon result={result} />
      {!result.is_complete && (
        <NotEnoughData title="Profit is incomplete" missing={result.missing_inputs} className="mt-panel">
          Fill in the missing inputs to see net profit, ROI and break-even.
        </NotEnoughData>
      )}
      <ProfitWarnings warnings={result.warnings} />
    </Panel>
  );
}

/**
 * The figure and the text below it are coloured separately: the figure by its tone, the text by
 * its target status. A margin of 8% against a target of 15% therefore shows a neutral figure above
 * a text in the fail tone.
 */
const TargetCell = ({ row }: { row: CalcTargetRow }) => (
  <StatCell label={row.label} detail={<StatusText tone={TARGET_TONES[row.status]}>{row.text}</StatusText>}>
    {row.value ? (
      <span className={row.tone && TONE_TEXT_CLASS[toneOf(row.tone)]}>{row.value}</span>
    ) : (
      <UnknownValue why="Not enough inputs yet" />
    )}
  </StatCell>
);

/**
 * byLayout chooses between the two renderers. The first draws nothing, so in that layout the panel
 * goes without a ribbon.
 */
const ResultRibbon = byLayout(
  (_: { result: ProfitResult }): ReactNode => null,
  ({ result }) => {
    // Without a profit the price can't be split completely, so the ribbon gets a null price even
    // if the user entered one. The reason then points to the missing inputs. If the profit is
    // known, the only reason left to give is the price.
    const isUnknown = toNumberOrNull(result.net_profit) === null;
    return (
      <PriceRibbon
        price={isUnknown ? null : result.revenue}
        cost={result.landed_cost}
        costLabel="Landed cost"
        fees={result.amazon_fees_total}
        other={result.other_costs_total}
        profit={result.net_profit}
        unknownReason={
          isUnknown ? "Profit unknown: fill in the missing inputs" : "Needs a sale price to split"
        }
      />
    );
  },
);

/**
 * The state's kind picks what the large cell shows: the amount, a badge for no possible cost, or
 * an unknown mark. The line below it gives the limiting target and the hint if there is a value,
 * and the state's reason if there isn't.
 */
export function MaxBuyCost({ result, targets }: { result: ProfitResult; targets: BuyingTargets }) {
  const { state, tone: signal, limitNote, hint } = maxCostDisplay(result, targets);
  // An undefined signal leaves the class undefined, so the amount and hint keep the normal text
  // colour.
  const toneClass = signal && TONE_TEXT_CLASS[toneOf(signal)];
  // Both break-even figures stay null when they can't be formatted, and the ?? operators below
  // then show which input is needed. A break-even of zero is formatted text and is still shown.
  const breakEvenPrice = formatCurrency(result.breakeven_sale_price);
  const breakEvenCost = formatCurrency(result.breakeven_acquisition_cost);
  return (
    <Panel title="Max buy cost and break-even">
      <StatGrid cols={2}>
        <StatCell
          label="Max buy cost"
          size="lg"
          className="col-span-2"
          detail={
            state.value ? (
              <>
                {limitNote} {hint && <span className={toneClass}>{hint}.</span>}
              </>
            ) : (
              state.reason
            )
          }
        >
          {state.kind === "known" && <span className={toneClass}>{state.value}</span>}
          {state.kind === "none" && <MaxCostNoneBadge />}
          {state.kind === "unknown" && <UnknownValue why={state.reason} />}
        </StatCell>
        <StatCell label="Break-even sale price" size="sm" className="col-span-2 @xs:col-span-1">
          {breakEvenPrice ?? <UnknownValue why={breakEvenUnknownText(result, "sale")} />}
        </StatCell>
        <StatCell label="Break-even cost price" size="sm" className="col-span-2 @xs:col-span-1">
          {breakEvenCost ?? <UnknownValue why={breakEvenUnknownText(result, "cost")} />}
        </StatCell>
      </StatGrid>
    </Panel>
  );
}

/**
 * The Record type forces a class for each tone a row can have. Undefined is excluded because
 * WaterfallBar returns before the lookup when there is no tone.
 */
const BAR_CLASS: Record<NonNullable<WaterfallRow["tone"]>, string> = {
  revenue: "bg-ink-3",
  fee: "bg-chart-2",
  cost: "bg-chart-1",
  other: "bg-chart-5",
  profit: "bg-positive",
  loss: "bg-negative",
};

/**
 * Weight, size and spacing carry the hierarchy: groups stand out from their lines, and a rule
 * separates the total from the deductions above it.
 */
const ROW_CLASS: Record<WaterfallRow["kind"], string> = {
  revenue: "font-medium text-ink",
  group: "mt-1.5 font-medium text-ink",
  line: "text-ink-2 text-label",
  total: "mt-2 border-rule border-t pt-2 text-ink-2",
  profit: "font-semibold text-ink",
};

/**
 * Each row is a grid of label, bar and amount. If the amount is unknown, the bar is left out and
 * the last cell spans both columns to make room for the note. The minus sign is written by hand in
 * front of the absolute amount, so −3.5 is shown as "−" followed by the formatted 3.5.
 */
export const PriceWaterfall = ({ result }: { result: ProfitResult }) => (
  <Panel
    title="Where the price goes"
    description="Per unit. Each bar is a share of the sale price."
    footer="A calculated estimate from the numbers you entered, not live Amazon data."
  >
    <ul aria-label="Per-unit profit breakdown" className="grid gap-1 text-copy">
      {priceWaterfall(result).map((row) => (
        <li
          key={row.key}
          className={mergeClasses(
            "grid grid-cols-[minmax(8.5rem,1fr)_minmax(0,2fr)_5rem] items-center gap-3",
            ROW_CLASS[row.kind],
          )}
        >
          <span title={row.label} className={mergeClasses("truncate", row.kind === "line" && "pl-3")}>
            {row.label}
          </span>
          {row.amount !== null && <WaterfallBar row={row} />}
          <span
            className={mergeClasses(
              "text-right",
              row.amount === null && "col-span-2 font-normal text-ink-3",
              row.tone === "profit" && "text-positive",
              row.tone === "loss" && "text-negative",
            )}
          >
            {row.amount === null
              ? (row.note ?? "Unknown")
              : `${row.amount < 0 ? "−" : ""}${formatCurrency(Math.abs(row.amount))}`}
          </span>
        </li>
      ))}
    </ul>
  </Panel>
);

function WaterfallBar({ row: { share, tone, kind } }: { row: WaterfallRow }) {
  // The empty span keeps the middle grid column filled. If nothing were returned, the amount would
  // move into the place of the bar.
  if (share === null || !tone) return <span />;
  // The width is capped because a cost can exceed the price: a cost of 12 at a price of 10 has a
  // share of 1.2, which would give 120%. The bar is hidden from screen readers, since the row
  // already states the amount as text.
  return (
    <span
      aria-hidden="true"
      className={mergeClasses("h-1.5 overflow-hidden rounded-pill", kind !== "line" && "bg-track")}
    >
      <span
        className={mergeClasses(
          "block h-full rounded-pill transition-[width] duration-300",
          BAR_CLASS[tone],
          kind === "line" && "opacity-55",
        )}
        style={{ width: `${Math.min(100, share * 100)}%` }}
      />
    </span>
  );
}
