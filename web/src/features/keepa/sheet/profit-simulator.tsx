/*
 * Runs a hypothetical profit calculation for one product from costs the user types in. The form
 * keeps its fields as text, turns them into a request only on submit, and sends that through
 * `useWrite`. A successful response is stored and handed to the result view below the form.
 * Because only success replaces it, the last result stays visible while another run is pending or
 * after one fails.
 */
import { Calculator } from "lucide-react";
import { useId, useState } from "react";
import { keepaErrorText } from "#core/api/keepa-errors.ts";
import { keepaApi } from "#core/api/operations/keepa.ts";
import type {
  KeepaProductAnalysis,
  KeepaSimulation,
  KeepaSimulationRequest,
} from "#core/api/records/keepa.ts";
import { Button } from "#ui/controls/button.tsx";
import { NativeSelect } from "#ui/controls/native-select.tsx";
import { parseNumber } from "#ui/controls/typed-number.ts";
import { blankToNull } from "#ui/controls/typed-text.ts";
import { UnitInput } from "#ui/controls/unit-input.tsx";
import { FormField } from "#ui/form/form-field.tsx";
import { useWrite } from "#ui/hooks/use-write.ts";
import { formatKeepaValue, percentInputValue, referralFeeLabel } from "../keepa-values.ts";
import { KeepaPanel } from "./keepa-panel.tsx";
import { SimulationResult } from "./simulation-result.tsx";

/**
 * The values are strings because they are `option` values. The empty one stands for all history
 * and becomes null in `toRequest`.
 */
const PERIODS = [
  ["30", "30 days"],
  ["90", "90 days"],
  ["180", "180 days"],
  ["365", "1 year"],
  ["", "All"],
];

type FormTexts = Record<keyof KeepaSimulationRequest, string>;

/**
 * Converts the typed texts just before sending. Blank other costs become "0". `Number("90")` gives
 * 90 days, while `Number("")` gives 0, which `|| null` turns into null for "All".
 */
const toRequest = (texts: FormTexts): KeepaSimulationRequest => ({
  cost: texts.cost,
  referral_pct: percentInputValue(texts.referral_pct),
  fba_fee: blankToNull(texts.fba_fee),
  other_costs: texts.other_costs.trim() || "0",
  days: Number(texts.days) || null,
});

export function HistoricalProfitSimulator({ analysis }: { analysis: KeepaProductAnalysis }) {
  const id = useId();
  // The initial texts are read on mount only, so a later `analysis` doesn't overwrite what the
  // user typed. A missing FBA fee starts blank, which shows the "Keepa fee" placeholder.
  const [texts, setTexts] = useState<FormTexts>({
    cost: "",
    referral_pct: "",
    fba_fee: typeof analysis.fba_fee === "number" ? formatKeepaValue("cents", analysis.fba_fee) : "",
    other_costs: "0",
    days: "90",
  });
  const [result, setResult] = useState<KeepaSimulation>();
  const simulate = useWrite({
    send: (body: KeepaSimulationRequest) => keepaApi.simulate(analysis.asin, body),
    errorMessage: keepaErrorText,
    onSuccess: setResult,
  });
  const cost = parseNumber(texts.cost);
  // An untouched or blank cost isn't marked as an error; only text that fails to parse is.
  const isInvalidCost = cost === null && texts.cost.trim() !== "";
  // `Boolean(cost)` rejects both null and 0, so a cost of 0 keeps the button disabled although no
  // error is shown.
  const canRun = !simulate.pending && Boolean(cost);

  // Ties a control to its text by field name. The `id` must match the `htmlFor` written on each
  // `FormField`, or the label loses its input.
  const getInputProps = (name: keyof FormTexts) => ({
    id: `${id}-${name}`,
    value: texts[name],
    onChange: ({ target }: { target: { value: string } }) => setTexts({ ...texts, [name]: target.value }),
  });

  return (
    <KeepaPanel
      title="Historical profit simulator"
      description="Hypothetical profit at Keepa's historical Amazon prices for your purchase cost. Not realized or expected earnings."
      className="@container"
    >
      <form
        className="grid grid-cols-2 gap-3 @xl:grid-cols-5"
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and reload the page. `canRun` is
          // checked again here so that the handler doesn't rely on the button being disabled.
          event.preventDefault();
          if (canRun) simulate.run(toRequest(texts));
        }}
      >
        <FormField
          label="Your cost ($)"
          htmlFor={`${id}-cost`}
          error={isInvalidCost && "Enter an amount like 12.50"}
        >
          <UnitInput
            {...getInputProps("cost")}
            aria-label="Purchase cost"
            aria-invalid={isInvalidCost || undefined}
          />
        </FormField>
        <FormField label="Referral fee (%)" htmlFor={`${id}-referral_pct`}>
          <UnitInput {...getInputProps("referral_pct")} placeholder={referralFeeLabel(analysis)} />
        </FormField>
        <FormField label="FBA fee ($)" htmlFor={`${id}-fba_fee`}>
          <UnitInput {...getInputProps("fba_fee")} placeholder="Keepa fee" />
        </FormField>
        <FormField label="Other costs ($)" htmlFor={`${id}-other_costs`}>
          <UnitInput {...getInputProps("other_costs")} />
        </FormField>
        <FormField label="Price history" htmlFor={`${id}-days`}>
          <NativeSelect {...getInputProps("days")}>
            {PERIODS.map(([days, label]) => (
              <option key={days} value={days}>
                {label}
              </option>
            ))}
          </NativeSelect>
        </FormField>
        <Button
          type="submit"
          variant="keepa"
          size="sm"
          disabled={!canRun}
          title={cost ? undefined : "Enter your cost first"}
          loading={simulate.pending}
          className="col-span-full justify-self-start"
        >
          <Calculator aria-hidden="true" />
          Simulate
        </Button>
      </form>
      {result && <SimulationResult simulation={result} />}
    </KeepaPanel>
  );
}
