/*
 * Shows the calculator's page and connects its parts. The saved settings and the product in the
 * shared draft give the form its starting values. Valid changes in the form go to `useCalculator`,
 * whose two calculations feed the results and the scenarios. Reset restarts the draft and also
 * replaces the component that holds the remaining state.
 */
import { useQuery } from "@tanstack/react-query";
import { RotateCcw } from "lucide-react";
import { useMemo, useState } from "react";
import { sourcingSettingsQuery } from "#core/api/queries.ts";
import type { StoredSourcingSettings } from "#core/api/records/sourcing.ts";
import { Button } from "#ui/controls/button.tsx";
import { KpiCallout } from "#ui/money/kpi-callout.tsx";
import { PageHeader } from "#ui/page/page-header.tsx";
import { StickyColumn } from "#ui/page/sticky-column.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { calculatorDraft, startCalculator } from "./calculator-draft.ts";
import { CalculatorForm } from "./calculator-form.tsx";
import { CalculatorResult } from "./calculator-result.tsx";
import { ScenariosPanel } from "./scenarios-panel.tsx";
import { getInitialValues } from "./start/prefill.ts";
import { StartFromProduct } from "./start/start-from-product.tsx";
import { useCalculator } from "./use-calculator.ts";

export function ProfitCalculatorPage() {
  const [resetCount, setResetCount] = useState(0);
  // "always" requests the settings on each mount, even if the cached ones still count as fresh.
  // Cached settings are shown in the meantime, so `isLoading` is true only if there are none and
  // the first request hasn't ended.
  const { data: settings, isFetched } = useQuery({ ...sourcingSettingsQuery, refetchOnMount: "always" });
  // Keep showing the form while a failed request is tried again.
  const isLoading = !settings && !isFetched;
  return (
    <>
      <PageHeader
        title="Profit Calculator"
        description="Profit, ROI and the most you can pay for one unit, from numbers you enter. Blank fields stay unknown."
        actions={
          <Button
            title="Clears what you entered and the product, and fills the fields from your settings again"
            disabled={isLoading}
            onClick={() => {
              startCalculator();
              // The number is the key of `Calculator`, so changing it makes React drop that
              // component with the state of its hooks. Restarting the draft alone wouldn't do
              // that.
              setResetCount(resetCount + 1);
            }}
          >
            <RotateCcw aria-hidden="true" />
            Reset
          </Button>
        }
      />
      <Calculator key={resetCount} settings={settings} isLoading={isLoading} />
    </>
  );
}

/**
 * Without settings, `isLoading` tells two cases apart: a skeleton while they load, and a blank
 * form with a warning if they couldn't be loaded.
 */
interface CalculatorProps {
  settings: StoredSourcingSettings | undefined;
  /** Whether the settings are still loading. */
  isLoading: boolean;
}

/** Reset replaces this component with a new one. Only the user's scenarios are kept. */
function Calculator({ settings, isLoading }: CalculatorProps) {
  // These live outside the component, so they outlast its replacement. `generation` is the form's
  // key: when it changes, the form is mounted again with new starting values.
  const { generation, product, scenarios } = calculatorDraft.use();
  // The two calculations are separate, so a new scenario leaves the profit as it is.
  const { handleValidChange, form, profitCalculation, scenarioCalculation } = useCalculator(scenarios);
  // Returns the same objects until the settings or the product change, so rendering a new result
  // doesn't hand new default values to the form.
  const { values, notes } = useMemo(() => getInitialValues(settings, product), [settings, product]);

  return (
    <div className="grid gap-4">
      <div className="grid items-start gap-4 @2xl/main:grid-cols-2 @5xl/main:grid-cols-[26rem_minmax(0,1fr)]">
        <StickyColumn className="grid gap-4 @max-2xl/main:static">
          {!settings && !isLoading && (
            <KpiCallout tone="caution" title="Saved targets didn't load">
              Zanquill couldn't load your targets from Settings, so they start blank. Enter them below.
            </KpiCallout>
          )}
          <StartFromProduct
            loadedAsin={product?.asin ?? null}
            onLoad={startCalculator}
            onClear={() => startCalculator()}
          />
          {isLoading ? (
            <div className="min-h-dvh">
              <TableSkeleton rows={10} />
            </div>
          ) : (
            <CalculatorForm
              key={generation}
              defaultValues={values}
              fieldNotes={notes}
              onValidChange={handleValidChange}
            />
          )}
        </StickyColumn>
        <StickyColumn className="@max-2xl/main:static">
          <section aria-label="Calculator results">
            <CalculatorResult calculation={profitCalculation} form={form} />
          </section>
        </StickyColumn>
      </div>
      <ScenariosPanel
        calculation={scenarioCalculation}
        form={form}
        customScenarios={scenarios}
        onCustomChange={(scenarios) => calculatorDraft.set({ ...calculatorDraft.get(), scenarios })}
      />
    </div>
  );
}
