import { useEffect, useRef } from "react";
import type { CalculatorAnswer } from "#core/api/records/profit.ts";
import { formatCurrency, formatDecimal } from "#shared/format.ts";
import { StatCell, StatGrid } from "#ui/display/stat-grid.tsx";
import { isMotionAllowed } from "#ui/hooks/use-motion.ts";
import { UnknownValue } from "#ui/overlay/explain.tsx";
import { Panel } from "#ui/page/panel.tsx";

/**
 * The totals for a quantity. They are at the end of the results, so they scroll into view when the quantity changes.
 */
export function BatchTotals({ batch }: { batch: NonNullable<CalculatorAnswer["batch"]> }) {
  const panel = useRef<HTMLElement>(null);
  useEffect(() => {
    // Only scroll if the form stays visible next to the results. If it's above them, the quantity would scroll out of
    // view.
    const column = panel.current?.closest("[data-slot=sticky-column]");
    if (!batch.quantity || !column || getComputedStyle(column).position !== "sticky") return;
    panel.current?.scrollIntoView({ block: "nearest", behavior: isMotionAllowed() ? "smooth" : "instant" });
  }, [batch.quantity]);

  const figures = {
    "Total investment": formatCurrency(batch.total_investment),
    "Total revenue": formatCurrency(batch.total_revenue),
    "Total profit": formatCurrency(batch.total_profit),
    "Months to sell": formatDecimal(batch.est_months_to_sell),
  };
  return (
    <Panel
      ref={panel}
      className="scroll-mb-4"
      title={`Buying ${formatDecimal(batch.quantity) ?? batch.quantity} units`}
      description={batch.note}
    >
      <StatGrid cols={4} aria-label="Batch totals">
        {Object.entries(figures).map(([label, value]) => (
          <StatCell key={label} label={label} size="sm">
            {value ?? <UnknownValue />}
          </StatCell>
        ))}
      </StatGrid>
    </Panel>
  );
}
