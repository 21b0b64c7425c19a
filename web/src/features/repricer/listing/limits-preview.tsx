/*
 * Presents the limits calculated from a profit target, without deciding whether they may be
 * applied. It shows either the reason why there is no min, or the min and max with the break-even
 * floor. If the min lies above the max, both figures turn negative in tone and a callout explains
 * the conflict. Below that come the cost breakdowns at the two prices, as far as the preview
 * contains them.
 */
import type { LimitBreakdown, LimitsPreview } from "#core/api/records/repricer.ts";
import { formatPercent } from "#shared/format.ts";
import { KeyValueList, KeyValueRow } from "#ui/display/key-value.tsx";
import { getVatNote } from "#ui/money/money.ts";
import { useCurrency } from "#ui/money/money-currency.tsx";
import { Well } from "#ui/page/surface.tsx";
import { Callout } from "#ui/status/callout.tsx";
import { Amount } from "../parts/amount.tsx";
import { repricerLabel, repricerMoney } from "../parts/vocabulary.ts";
import { isMinAboveMax } from "./limit-values.ts";

export function LimitsPreviewBlock({ preview }: { preview: LimitsPreview }) {
  const { missing, floor } = preview;
  const currency = useCurrency();
  const min = repricerMoney(preview.min_price, currency);
  const max = repricerMoney(preview.max_price, currency);
  // Uses the same test as the form, so the warning here and the missing apply button there agree.
  // It is true if the service flagged the conflict or if the two prices themselves are inverted.
  const isUnusable = isMinAboveMax(preview);
  const figureClass = `font-semibold ${isUnusable ? "text-negative" : "text-ink"}`;
  // A null min has two causes. If inputs are missing, they are listed by name; if nothing is
  // missing, the target can't be reached at any price. The floor is tested against null, so a
  // floor of 0 would still be shown. The grid hides itself when neither breakdown exists, which
  // avoids an empty gap.
  return (
    <>
      {preview.min_price === null ? (
        <p className="text-warning">
          {missing.length > 0
            ? `Missing ${missing.map(repricerLabel).join(", ")}: enter them above to calculate.`
            : "This target can't be reached at any price."}
        </p>
      ) : (
        <p className="text-ink-2">
          Min <span className={figureClass}>{min}</span> · max <span className={figureClass}>{max}</span>
          {floor !== null && ` · break-even floor ${repricerMoney(floor, currency)}`}
          <span className="block text-ink-3">{getVatNote(currency)}</span>
        </p>
      )}
      {isUnusable && (
        <Callout variant="down">
          This target puts the min ({min}) above the max ({max}), so it can't be used: a listing with a min
          above its max isn't repriced. Lower the min target, or raise the max (a larger multiple or a higher
          target).
        </Callout>
      )}
      <div className="grid grid-cols-2 gap-3 empty:hidden">
        {preview.at_min && <Breakdown title="At min" breakdown={preview.at_min} />}
        {preview.at_max && <Breakdown title="At max" breakdown={preview.at_max} />}
      </div>
    </>
  );
}

/**
 * net_profit is converted to a number just to choose the tone: -0.5 is negative, while exactly 0
 * counts as positive. ROI and margin are formatted separately, so if one is missing it reads
 * "Unknown" and the other keeps its figure.
 */
const Breakdown = ({ title, breakdown }: { title: string; breakdown: LimitBreakdown }) => (
  <Well>
    <h4 className="flex justify-between gap-3 pb-1 font-semibold text-ink">
      {title}{" "}
      <span>
        <Amount value={breakdown.price} />
      </span>
    </h4>
    <KeyValueList className="*:min-h-8">
      {breakdown.lines.map(({ key, label, amount }) => (
        <KeyValueRow key={key} label={label}>
          <Amount value={amount} />
        </KeyValueRow>
      ))}
      <KeyValueRow
        label="Net profit"
        valueClassName={`font-medium ${Number(breakdown.net_profit) < 0 ? "text-negative" : "text-positive"}`}
      >
        <Amount value={breakdown.net_profit} />
      </KeyValueRow>
      <KeyValueRow label="ROI · margin">
        {[breakdown.roi_pct, breakdown.margin_pct].map((pct) => formatPercent(pct) ?? "Unknown").join(" · ")}
      </KeyValueRow>
    </KeyValueList>
  </Well>
);
