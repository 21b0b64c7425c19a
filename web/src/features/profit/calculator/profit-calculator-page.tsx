import { RotateCcw } from "lucide-react";
import { useState } from "react";
import type { WhatIfScenario } from "#core/api/records/profit.ts";
import { Button } from "#ui/button.tsx";
import { PageHeader } from "#ui/page-header.tsx";
import { StickyColumn } from "#ui/sticky-column.tsx";
import { CalculatorForm } from "./calculator-form.tsx";
import { CalculatorResult } from "./calculator-result.tsx";
import { ScenariosPanel } from "./scenarios-panel.tsx";
import { useCalculator } from "./use-calculator.ts";

export function ProfitCalculatorPage() {
  const [scenarios, setScenarios] = useState<WhatIfScenario[]>([]);
  const [generation, setGeneration] = useState(0);
  return (
    <>
      <PageHeader
        title="Profit Calculator"
        description="Profit, ROI and the most you can pay for one unit, from numbers you enter. Blank fields stay unknown."
        actions={
          <Button onClick={() => setGeneration(generation + 1)}>
            <RotateCcw aria-hidden="true" />
            Reset
          </Button>
        }
      />
      <Calculator key={generation} scenarios={scenarios} onScenariosChange={setScenarios} />
    </>
  );
}

interface CalculatorProps {
  scenarios: WhatIfScenario[];
  onScenariosChange: (scenarios: WhatIfScenario[]) => void;
}

/** Built anew by Reset; only the user's scenarios outlive it. */
function Calculator({ scenarios, onScenariosChange }: CalculatorProps) {
  const { takeValues, form, profit, outcomes } = useCalculator(scenarios);
  return (
    <div className="grid gap-4">
      <div className="grid items-start gap-4 @2xl/main:grid-cols-2 @5xl/main:grid-cols-[26rem_minmax(0,1fr)]">
        <StickyColumn className="@max-2xl/main:static">
          <CalculatorForm onValidChange={takeValues} />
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
