/*
 * Shows the category chips in both sizes, and samples of the states in which there is no
 * assessment, for the component gallery. The states are fixed data handed straight to the view, so
 * nothing is loaded and the buttons have no effect.
 */
import { Specimen } from "#ui/gallery/specimen.tsx";
import { IpRiskCategoryChip } from "../category-chip.tsx";
import { IP_RISK_CATEGORY_ORDER } from "../vocabulary.ts";
import { IpRiskStateView } from "./state-view.tsx";

/**
 * `as const` keeps each `kind` a literal type. Widened to `string`, the entries would no longer
 * match the union that the view's `state` prop expects.
 */
const STATES = Object.entries({
  Checking: { kind: "loading" },
  Expensive: { kind: "confirm", tokens: 1250, max: 3400 },
  "Cost unknown": { kind: "confirm", tokens: null },
  "Turned off": { kind: "disabled" },
  "Without Keepa": { kind: "keepa_off", reason: "No Keepa key is set up." },
  Failed: { kind: "error", message: "Not enough Keepa tokens. Try again in 42 s", error: null },
} as const);

const noop = () => {};

const Demo = () => (
  <>
    {(["md", "sm"] as const).map((size) => (
      <Specimen key={size} name={size === "md" ? "Categories" : "In a list"}>
        {IP_RISK_CATEGORY_ORDER.map((category) => (
          <IpRiskCategoryChip key={category} category={category} size={size} />
        ))}
      </Specimen>
    ))}
    {STATES.map(([name, state]) => (
      <Specimen key={name} name={name}>
        <div className="w-full max-w-xl">
          <IpRiskStateView state={state} onApprove={noop} onRetry={noop} />
        </div>
      </Specimen>
    ))}
  </>
);

export default { title: "IP risk", order: 200, Demo };
