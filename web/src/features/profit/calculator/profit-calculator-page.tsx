import { useQuery } from "@tanstack/react-query";
import { RotateCcw } from "lucide-react";
import { useMemo, useState } from "react";
import { sourcingSettingsQuery } from "#core/api/queries.ts";
import type { WhatIfScenario } from "#core/api/records/profit.ts";
import type { ProductAnalysis } from "#core/api/records/research.ts";
import type { StoredSourcingSettings } from "#core/api/records/sourcing.ts";
import { Button } from "#ui/controls/button.tsx";
import { KpiCallout } from "#ui/money/kpi-callout.tsx";
import { PageHeader } from "#ui/page/page-header.tsx";
import { StickyColumn } from "#ui/page/sticky-column.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { CalculatorForm } from "./calculator-form.tsx";
import { CalculatorResult } from "./calculator-result.tsx";
import { ScenariosPanel } from "./scenarios-panel.tsx";
import { startingValues } from "./start/prefill.ts";
import { StartFromProduct } from "./start/start-from-product.tsx";
import { useCalculator } from "./use-calculator.ts";

export function ProfitCalculatorPage() {
  const [scenarios, setScenarios] = useState<WhatIfScenario[]>([]);
  const [generation, setGeneration] = useState(0);
  const { data: settings, isFetched } = useQuery({ ...sourcingSettingsQuery, refetchOnMount: "always" });
  // Another try after a failure must not take the form away.
  const isWaiting = !settings && !isFetched;
  return (
    <>
      <PageHeader
        title="Profit Calculator"
        description="Profit, ROI and the most you can pay for one unit, from numbers you enter. Blank fields stay unknown."
        actions={
          <Button
            title="Clears what you entered and the product, and fills the fields from your settings again"
            disabled={isWaiting}
            onClick={() => setGeneration(generation + 1)}
          >
            <RotateCcw aria-hidden="true" />
            Reset
          </Button>
        }
      />
      <Calculator
        key={generation}
        settings={settings}
        isWaiting={isWaiting}
        scenarios={scenarios}
        onScenariosChange={setScenarios}
      />
    </>
  );
}

interface CalculatorProps {
  settings: StoredSourcingSettings | undefined;
  /** The settings have neither come nor failed yet. */
  isWaiting: boolean;
  scenarios: WhatIfScenario[];
  onScenariosChange: (scenarios: WhatIfScenario[]) => void;
}

/** Built anew by Reset; only the user's scenarios outlive it. */
function Calculator({ settings, isWaiting, scenarios, onScenariosChange }: CalculatorProps) {
  const { takeValues, form, profit, outcomes } = useCalculator(scenarios);
  const [start, setStart] = useState<{ generation: number; product?: ProductAnalysis }>({ generation: 0 });
  const startFrom = (product?: ProductAnalysis) =>
    setStart(({ generation }) => ({ generation: generation + 1, product }));
  const { values, notes } = useMemo(() => startingValues(settings, start.product), [settings, start.product]);

  return (
    <div className="grid gap-4">
      <div className="grid items-start gap-4 @2xl/main:grid-cols-2 @5xl/main:grid-cols-[26rem_minmax(0,1fr)]">
        <StickyColumn className="grid gap-4 @max-2xl/main:static">
          {!settings && !isWaiting && (
            <KpiCallout tone="caution" title="Saved targets didn't load">
              Zanquill couldn't load your targets from Settings, so they start blank. Enter them below.
            </KpiCallout>
          )}
          <StartFromProduct
            loaded={start.product?.asin ?? null}
            onLoad={startFrom}
            onClear={() => startFrom()}
          />
          {isWaiting ? (
            <div className="min-h-dvh">
              <TableSkeleton rows={10} />
            </div>
          ) : (
            <CalculatorForm
              key={start.generation}
              defaultValues={values}
              fromSettings={notes}
              onValidChange={takeValues}
            />
          )}
        </StickyColumn>
        <StickyColumn className="@max-2xl/main:static">
          <section aria-label="Calculator results">
            <CalculatorResult answer={profit} form={form} />
          </section>
        </StickyColumn>
      </div>
      <ScenariosPanel answer={outcomes} form={form} custom={scenarios} onCustomChange={onScenariosChange} />
    </div>
  );
}
