/*
 * Presents a finished profit simulation: a headline profit with a verdict, a table of three
 * scenarios and a line on fee sensitivity. The expected scenario is the anchor, and without it
 * nothing is rendered. The headline exists in two layouts that receive identical, already
 * formatted props, so wording and numbers are worked out once, before a layout is involved.
 * Missing figures travel as null down to `KeepaValue`, which displays them.
 */
import type { KeepaScenario, KeepaSimulation } from "#core/api/records/keepa.ts";
import { capitalize, formatCurrency, toNumberOrNull } from "#shared/format.ts";
import { StatCell, StatGrid } from "#ui/display/stat-grid.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { mergeClasses } from "#ui/merge-classes.ts";
import { VerdictFigure } from "#ui/product/verdict-figure.tsx";
import { TableBody, TableCell, TableHead, TableHeader, TableRow } from "#ui/table/table.tsx";
import { KeepaValue } from "../rows/keepa-facts.tsx";
import { percentText } from "../rows/keepa-figures.ts";
import { FigureTable } from "./figure-table.tsx";

const CAPTION = "Expected profit at historical prices (hypothetical)";
const NO_PROFIT_REASON = "Not enough price history in this window";
/**
 * The first item is the key into `simulation.scenarios`, the second is display text only. The
 * array order is the row order.
 */
const SCENARIOS = [
  ["conservative", "20th pct"],
  ["expected", "median"],
  ["optimistic", "80th pct"],
] as const;

/**
 * Null means the profit is unknown and gives no verdict, which is different from 0. A profit of 0
 * keeps the "Breaks even" text and the "up" tone; -2.5 gives "Loses money" and "down". The number
 * is needed here because the sign can't be compared reliably on formatted text.
 */
function getVerdict(profit: number | null) {
  if (profit === null) return null;
  let outcome = "Breaks even";
  if (profit > 0) outcome = "Profitable";
  if (profit < 0) outcome = "Loses money";
  return {
    tone: profit < 0 ? "down" : "up",
    text: `${outcome} at the median historical price (hypothetical)`,
  } as const;
}

interface ExpectedProfitProps {
  profit: string | null;
  verdict: ReturnType<typeof getVerdict>;
  /**
   * Order matters: one layout draws the first entry larger than the rest. Labels serve as React
   * keys there, so they must be unique.
   */
  stats: { label: string; value: string | null }[];
}

/**
 * Both renderers must handle a null `verdict` and a null `profit`, and each has its own fallback
 * text for that. A new prop has to be used in both to appear in either layout.
 */
const ExpectedProfit = byLayout(
  ({ profit, verdict, stats }: ExpectedProfitProps) => (
    <VerdictFigure
      caption={CAPTION}
      value={profit}
      unknownReason={NO_PROFIT_REASON}
      tone={verdict?.tone}
      plane="keepa"
      stats={stats}
      verdict={verdict?.tone ?? "unknown"}
      verdictText={verdict?.text ?? "Unknown: not enough history to simulate"}
      footnote="A simulation on past prices: not realized or expected earnings."
    />
  ),
  ({ profit, verdict, stats }: ExpectedProfitProps) => (
    <StatGrid cols={4} aria-label={CAPTION}>
      <StatCell
        size="lg"
        label="Expected profit"
        hint="At the median historical price; a simulation, not realized or expected earnings."
        detail={verdict?.text ?? "Not enough history to simulate"}
        className="col-span-2"
      >
        <span className={verdict?.tone === "down" ? "text-negative" : "text-positive"}>
          <KeepaValue value={profit} unknownReason={NO_PROFIT_REASON} />
        </span>
      </StatCell>
      {stats.map(({ label, value }, i) => (
        <StatCell key={label} label={label} size={i === 0 ? "md" : "sm"}>
          <KeepaValue value={value} />
        </StatCell>
      ))}
    </StatGrid>
  ),
);

export function SimulationResult({ simulation }: { simulation: KeepaSimulation }) {
  const { scenarios } = simulation;
  const { expected } = scenarios;
  // The headline, its stats and the sensitivity line all refer to the expected scenario, so the
  // other scenarios aren't shown without it.
  if (!expected) return null;
  // One part per entry, such as "low fees → Unknown" for an entry named `low` without a profit.
  // With no entries the result is an empty string, which removes the paragraph below.
  const sensitivityText = Object.entries(simulation.fee_sensitivity_at_expected_price)
    .map(([name, { profit }]) => `${name} fees → ${formatCurrency(profit) ?? "Unknown"}`)
    .join(" · ");

  return (
    <div className="grid gap-4 border-rule border-t pt-4 duration-200 starting:opacity-0 motion-safe:transition-opacity">
      <ExpectedProfit
        profit={formatCurrency(expected.profit)}
        verdict={getVerdict(toNumberOrNull(expected.profit))}
        stats={[
          { label: "Median selling price", value: formatCurrency(expected.price) },
          { label: "Fees", value: formatCurrency(expected.fees) },
          { label: "ROI", value: percentText(expected.roi_pct) },
          { label: "Margin", value: percentText(expected.margin_pct) },
          { label: "Break-even price", value: formatCurrency(simulation.breakeven_price) },
          { label: "Price volatility", value: percentText(simulation.volatility_risk) },
        ]}
      />
      <FigureTable caption="Profit scenarios at historical prices">
        <TableHeader>
          <TableRow>
            {["Scenario", "Selling price", "Fees", "Profit", "ROI", "Margin"].map((head, i) => (
              <TableHead key={head} numeric={i > 0}>
                {head}
              </TableHead>
            ))}
          </TableRow>
        </TableHeader>
        <TableBody>
          {SCENARIOS.map(([name, percentile]) => (
            <ScenarioRow key={name} name={name} percentile={percentile} {...scenarios[name]} />
          ))}
        </TableBody>
      </FigureTable>
      <div className="grid gap-1 text-ink-3 text-label">
        {sensitivityText && <p>Fee sensitivity at the expected price: {sensitivityText}</p>}
        <p>{simulation.note}</p>
      </div>
    </div>
  );
}

/**
 * The figures are `Partial` because a scenario can be absent: spreading undefined adds no props,
 * and the row still appears with unknown cells. `Number(undefined)` is NaN, and `NaN < 0` is
 * false, so a missing profit isn't coloured as a loss.
 */
const ScenarioRow = ({
  name,
  percentile,
  ...figures
}: { name: string; percentile: string } & Partial<KeepaScenario>) => (
  <TableRow>
    <TableCell>
      {capitalize(name)} <span className="text-ink-3 text-label">({percentile})</span>
    </TableCell>
    <FigureCell value={formatCurrency(figures.price)} />
    <FigureCell value={formatCurrency(figures.fees)} />
    <FigureCell
      value={formatCurrency(figures.profit)}
      className={mergeClasses("font-semibold", Number(figures.profit) < 0 && "text-negative")}
    />
    <FigureCell value={percentText(figures.roi_pct)} />
    <FigureCell value={percentText(figures.margin_pct)} />
  </TableRow>
);

/**
 * Takes text that is already formatted, or null for an unknown figure, so the formatting choice
 * stays with `ScenarioRow`.
 */
const FigureCell = ({ value, className }: { value: string | null; className?: string }) => (
  <TableCell numeric className={className}>
    <KeepaValue value={value} />
  </TableCell>
);
