/*
 * Shows whether AI features are on, which models they use, and how much of the user's daily
 * requests and the organization's monthly budget is used up. A single query supplies all the
 * figures. `AiUsagePanel` passes them to two meters as finished text plus numbers for the bar, and
 * the describe functions word the rest.
 */
import { useQuery } from "@tanstack/react-query";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { AiUsageStatus } from "#core/api/records/assistant.ts";
import { AssistantReadOnlyNote } from "#frame/assistant/composer.tsx";
import { shortModelId } from "#frame/assistant/engine-badge.tsx";
import { BulletList } from "#ui/display/bullet-list.tsx";
import { FIGURE_STYLE } from "#ui/display/text-styles.ts";
import { StatusText } from "#ui/display/tone.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { MutedText } from "#ui/status/muted-text.tsx";
import { ErrorState } from "#ui/status/states.tsx";
import { UsageBar } from "../parts/usage-bar.tsx";
import { formatUsageDollars } from "./usage-dollars.ts";

/**
 * Checks `enabled` first, so no model is named while AI is off. With AI on, a missing model reads
 * "Model not set", and the part about quick tasks appears only if there is a fast model.
 */
function describeModel({ enabled, model_id, fast_model_id }: AiUsageStatus): string {
  if (!enabled) return "AI features use Zanquill's built-in rules instead.";
  const fastModel = fast_model_id ? ` · quick tasks ${shortModelId(fast_model_id)}` : "";
  return `Model ${model_id ? shortModelId(model_id) : "not set"}${fastModel}`;
}

/**
 * For "Keepa" and false, this gives "Keepa data is not sent to the AI model."
 */
const describeDataPolicy = (source: string, isAllowed: boolean) =>
  `${source} data ${isAllowed ? "may be included in AI requests" : "is not sent to the AI model"}.`;

export function AiUsagePanel() {
  const { data: usage, error, refetch } = useQuery({ queryKey: qk.aiStatus, queryFn: endpoints.aiStatus });
  // Looks at the data before the error, so figures that were loaded once stay visible if a later
  // refetch fails.
  if (!usage)
    return error ? (
      <ErrorState dataName="the AI usage" error={error} onRetry={refetch} />
    ) : (
      <TableSkeleton rows={3} />
    );

  // The count can be above the limit, and only the remainder is held at zero: 52 requests with a
  // limit of 50 read "52 of 50" and "0 left today".
  const { user_requests_today: requestCount, user_daily_limit: limit } = usage;
  // The bar calculates with these, hence the `Number` calls below. If one of them gives NaN, or
  // the budget is 0, `usagePercent` returns 0 and the bar stays empty. The remaining amount is the
  // service's own figure and isn't calculated here.
  const { org_spend_month_usd: spent, org_monthly_budget_usd: budget } = usage;
  return (
    <div className="grid gap-4 text-copy text-ink-2">
      <p className="flex flex-wrap items-center gap-x-3">
        <StatusText tone={usage.enabled ? "pass" : "neutral"}>
          Amazon Bedrock {usage.enabled ? "on" : "off"}
        </StatusText>
        <MutedText>{describeModel(usage)}</MutedText>
      </p>
      <div className="grid gap-x-8 gap-y-4 sm:grid-cols-2">
        <AiUsageMeter
          label="Your requests today"
          value={`${requestCount} of ${limit}`}
          used={requestCount}
          limit={limit}
          detail={`${Math.max(0, limit - requestCount)} left today`}
        />
        <AiUsageMeter
          label="Organization spend this month"
          value={`${formatUsageDollars(spent)} of ${formatUsageDollars(budget)}`}
          used={Number(spent)}
          limit={Number(budget)}
          detail={`${formatUsageDollars(usage.budget_remaining_usd)} remaining`}
        />
      </div>
      <div>
        <p>{describeDataPolicy("Amazon SP-API", usage.allow_spapi_data)}</p>
        <p>{describeDataPolicy("Keepa", usage.allow_keepa_data)}</p>
      </div>
      <BulletList aria-label="AI usage notes" items={usage.notes} />
      <AssistantReadOnlyNote />
    </div>
  );
}

/**
 * `value` and `detail` are shown as they are, while `used` and `limit` only set the bar. The
 * caller has to make sure that they agree.
 */
interface AiUsageMeterProps {
  label: string;
  value: string;
  detail: string;
  used: number;
  limit: number;
}

/**
 * The bar's accessible name includes the figures, as in "Your requests today: 12 of 50", because
 * without `isMeter` its own value is just a percentage.
 */
const AiUsageMeter = ({ label, value, detail, ...barProps }: AiUsageMeterProps) => (
  <div className="grid content-start gap-1.5">
    <p className="text-label">{label}</p>
    <p className={`${FIGURE_STYLE} text-stat`}>{value}</p>
    <UsageBar label={`${label}: ${value}`} {...barProps} />
    <p className="text-ink-3 text-label">{detail}</p>
  </div>
);
