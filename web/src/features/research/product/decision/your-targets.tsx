/*
 * Lists each target with its result and the value it needs, or explains where to add targets if
 * there are none. The target's name is the key of its row, so it may occur just once in `checks`.
 */
import type { TargetCheck } from "#core/api/records/profit.ts";
import { formatTargetValue, targetLabel } from "#features/profit/product-helpers.ts";
import { targetCheckStatus } from "#features/profit/profit-breakdown.tsx";
import { capitalize } from "#shared/format.ts";
import { StatusText } from "#ui/display/tone.tsx";
import { PanelSubhead } from "#ui/page/panel.tsx";
import { SeeTabButton } from "../tabs/see-tab-button.tsx";

interface YourTargetsProps {
  checks: readonly TargetCheck[];
  onOpenProfit: () => void;
}

export const YourTargets = ({ checks, onOpenProfit }: YourTargetsProps) => (
  <div>
    <PanelSubhead actions={<SeeTabButton tab="profit" onOpen={onOpenProfit} />}>Your targets</PanelSubhead>
    {checks.length === 0 ? (
      <p className="text-copy text-ink-2">No targets set. Add a minimum profit, ROI or margin in Settings.</p>
    ) : (
      <ul aria-label="Your targets" className="grid grid-cols-3 gap-x-6">
        {checks.map((check) => (
          <Target key={check.target} {...check} />
        ))}
      </ul>
    )}
  </div>
);

function Target({ target, met, actual, required }: TargetCheck) {
  // `met` can be null as well as true or false, so the shared helper picks the words and tone for
  // all three.
  const { tone, text } = targetCheckStatus(met);
  // An actual value of 0 is shown, and a missing one is left out. If the required value can't be
  // formatted, the raw value follows "need".
  return (
    <li className="text-copy">
      <span className="block text-ink-2">{capitalize(targetLabel(target))}</span>
      <span className="flex flex-wrap items-baseline gap-x-2">
        {actual != null && <span className="font-medium text-ink">{formatTargetValue(target, actual)}</span>}
        <StatusText tone={tone}>{text}</StatusText>
        <span className="text-ink-3 text-label">need {formatTargetValue(target, required) ?? required}</span>
      </span>
    </li>
  );
}
