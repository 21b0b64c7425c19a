/*
 * Lays out one product's profit figures: the per-unit breakdown on one side, with the break-even
 * figures and Amazon's fees on the other. Everything comes from the analysis prop, and nothing is
 * calculated or stored here. Both profit components get the same profit object, with flags that
 * turn off break-even in one and targets in the other, so neither is shown twice. A fee error adds
 * a callout above the breakdown without replacing it.
 */
import type { ProductAnalysis } from "#core/api/records/research.ts";
import { AmazonFeeDetail, BreakEvenFigures, ProfitBreakdown } from "#features/profit/profit-breakdown.tsx";
import { formatCurrency } from "#shared/format.ts";
import { Panel } from "#ui/page/panel.tsx";
import { Callout, CalloutDescription, CalloutTitle } from "#ui/status/callout.tsx";

export function ProfitTab({
  analysis: { profit, fees, fees_error, quick_info },
}: {
  analysis: ProductAnalysis;
}) {
  // Without a formatted price, the "at" label is left out.
  const price = formatCurrency(quick_info.sale_price);
  return (
    <div className="@container">
      <div className="grid items-start gap-4 @3xl:grid-cols-[minmax(0,1fr)_20rem] @6xl:grid-cols-[minmax(0,1fr)_22rem]">
        <Panel
          title="Profit breakdown"
          headingAs="h3"
          description="Per unit, top to bottom: the sale price, each cost, the total and what is left."
          actions={price && <span className="text-ink-3 text-label">at {price}</span>}
          bodyClassName="grid gap-3"
        >
          {fees_error && (
            <Callout variant="caution">
              <CalloutTitle>Amazon's fee estimate isn't available</CalloutTitle>
              <CalloutDescription>{fees_error}</CalloutDescription>
            </Callout>
          )}
          <ProfitBreakdown profit={profit} showBreakEven={false} />
        </Panel>
        <div className="grid gap-4">
          <Panel title="Break-even" headingAs="h3" description="Your targets are in the buy decision above.">
            <BreakEvenFigures profit={profit} showTargets={false} />
          </Panel>
          <AmazonFeeDetail fees={fees} />
        </div>
      </div>
    </div>
  );
}
