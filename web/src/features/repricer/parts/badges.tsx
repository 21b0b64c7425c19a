/*
 * Draws the repricer's statuses as badges. Raw values from the service are looked up in the tables
 * of `vocabulary.ts`, and the resulting label, tone and help go through `RepricerStatusBadge`,
 * which turns the tone into a badge variant. `AutomationBadge` works differently: it gets its
 * variant from `automationState` and opens a popover with the explanation.
 */
import type { RepricerAutomation } from "#core/api/records/repricer.ts";
import { buttonVariants } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";
import { Badge, type BadgeVariant } from "#ui/display/badge.tsx";
import { RelativeTime } from "#ui/display/relative-time.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { Popover, PopoverContent, PopoverTrigger } from "#ui/overlay/popover.tsx";
import {
  automationState,
  DECISION_STATUSES,
  findEntry,
  getBuyBoxStatus,
  REPRICER_STOCK_STATUSES,
  type RepricerStatus,
  type RepricerTone,
} from "./vocabulary.ts";

/**
 * The `Record` type makes a tone without a variant a type error.
 */
const REPRICER_TONE_BADGES: Record<RepricerTone, BadgeVariant> = {
  positive: "up",
  negative: "down",
  warning: "caution",
  neutral: "idle",
  info: "pending",
};

/**
 * The help is both a tooltip and hidden text, because a `title` alone isn't reliably read out.
 * `relative` keeps the absolutely positioned hidden text inside the badge.
 */
export const RepricerStatusBadge = ({ label, tone, help }: RepricerStatus) => (
  <Badge variant={REPRICER_TONE_BADGES[tone]} title={help} className="relative">
    {label}
    {help && <span className="sr-only">: {help}</span>}
  </Badge>
);

export const BuyBoxBadge = ({ status, observedAt }: { status: string; observedAt: string | null }) => (
  <>
    <RepricerStatusBadge {...getBuyBoxStatus(status)} />
    <RelativeTime timestamp={observedAt} className="block text-ink-3 text-meta" />
  </>
);

/**
 * A status that isn't in the table is shown as "Unknown".
 */
export const RepricerStockBadge = ({ status }: { status: string }) => (
  <RepricerStatusBadge {...(findEntry(REPRICER_STOCK_STATUSES, status) ?? REPRICER_STOCK_STATUSES.unknown)} />
);

/**
 * Unlike the stock badge, this shows an unlisted status as its raw text in a neutral tone, so a
 * new status from the service stays readable.
 */
export const DecisionStatusBadge = ({ status }: { status: string }) => (
  <RepricerStatusBadge {...(findEntry(DECISION_STATUSES, status) ?? { label: status, tone: "neutral" })} />
);

export const OnOffStatus = ({ isOn }: { isOn: boolean }) => (
  <StatusText tone={isOn ? "pass" : "unknown"}>{isOn ? "On" : "Off"}</StatusText>
);

export function AutomationBadge({ automation }: { automation: RepricerAutomation | null | undefined }) {
  // Draws nothing while the automation state is still loading.
  if (!automation) return null;
  const { variant, label, sentence } = automationState(automation);
  return (
    <Popover>
      <PopoverTrigger type="button" aria-label={`${label}: details`} className="rounded-tag">
        <Badge variant={variant}>{label}</Badge>
      </PopoverTrigger>
      <PopoverContent
        aria-label={label}
        align="start"
        className="grid w-[min(380px,calc(100vw-2rem))] justify-items-start gap-2"
      >
        <p className="font-medium text-ink">{sentence}</p>
        {automation.note && <p className="text-ink-2">{automation.note}</p>}
        <Link href="/settings/repricer" className={buttonVariants({ variant: "link" })}>
          Change it in Repricer settings
        </Link>
      </PopoverContent>
    </Popover>
  );
}
