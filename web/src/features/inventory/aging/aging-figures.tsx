/*
 * Shows three figures on aged stock: units, their value, and next month's storage cost. The first
 * two come straight from the report, the third is summed from its rows. Where a formatter returns
 * nothing, "Incomplete" and a reason take its place, so a gap can't be mistaken for zero.
 */
import type { AgingReport } from "#core/api/records/inventory.ts";
import { formatCount, formatInteger } from "#shared/format.ts";
import { StatCell, StatGrid } from "#ui/display/stat-grid.tsx";
import { useMoneyFormatter } from "#ui/money/money-currency.tsx";
import { UnknownValue } from "#ui/overlay/explain.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { sumStorageCosts } from "./aging.ts";

const renderIncomplete = (reason: string) => <UnknownValue why={reason}>Incomplete</UnknownValue>;
/**
 * `Number(null)` is 0 and `Number(undefined)` is NaN, so a missing figure gets no warning colour,
 * just like a zero.
 */
const getWarningClass = (figure: unknown) => (Number(figure) > 0 ? "text-warning" : undefined);

export function AgingFigures({ report }: { report: AgingReport }) {
  const formatMoney = useMoneyFormatter();
  const { units_aged_181_plus: units, value_aged_181_plus: value } = report;
  // A total can exist while estimates are missing: with `missingCount` 2 the cell shows the sum
  // and a line about the 2 SKUs left out.
  const storageCost = sumStorageCosts(report.rows);
  // The details qualify a number, so they need one: 30 units from an incomplete report show "30"
  // with "At least this many", whereas null shows only "Incomplete".
  return (
    <Panel aria-label="Aged stock" className="p-panel">
      <StatGrid cols={3}>
        <StatCell
          label="Units older than 180 days"
          hint="Units older than 180 days. Amazon's aged-inventory surcharge applies from 181 days."
          detail={
            units !== null &&
            !report.units_aged_complete &&
            "At least this many: some SKUs' ages weren't reported"
          }
        >
          <span className={getWarningClass(units)}>
            {formatInteger(units) ?? renderIncomplete("Amazon didn't report every SKU's age buckets.")}
          </span>
        </StatCell>
        <StatCell
          label="Value of that stock"
          hint="Units aged 181+ days multiplied by your recorded unit cost."
        >
          <span className={getWarningClass(value)}>
            {formatMoney(value) ?? renderIncomplete("Some SKUs with aged stock have no buy costs.")}
          </span>
        </StatCell>
        <StatCell
          label="Storage cost next month"
          hint="Sum of Amazon's per-SKU storage fee estimate for next month."
          detail={
            storageCost.total !== null &&
            storageCost.missingCount > 0 &&
            `${formatCount(storageCost.missingCount, "SKU")} without an estimate`
          }
        >
          {formatMoney(storageCost.total) ?? renderIncomplete("Amazon didn't estimate storage fees.")}
        </StatCell>
      </StatGrid>
    </Panel>
  );
}
