/*
 * Turns the repricer's raw values into the words, tones and links that the interface shows. Most
 * lookups go through `findEntry` and have a fallback, so a value that the service adds later still
 * displays. The last part describes automatic repricing, where several flags are combined into one
 * state with a label and a sentence.
 */
import type {
  BuyBoxStatus,
  PlanLimitUsage,
  RepricerAutomation,
  RepricerStockStatus,
} from "#core/api/records/repricer.ts";
import type { RepricerChannel } from "#core/api/records/repricer-strategies.ts";
import { getMarketplaceDomain } from "#features/listings/amazon-names.ts";
import { capitalize, formatCurrency } from "#shared/format.ts";

/**
 * Says what a status means and not how it looks. `badges.tsx` maps each tone to a badge variant.
 */
export type RepricerTone = "positive" | "negative" | "warning" | "neutral" | "info";

export interface RepricerStatus {
  label: string;
  tone: RepricerTone;
  /**
   * A longer explanation, shown as the badge's tooltip.
   */
  help?: string;
}

/** Looks up a value from the service. Returns undefined if the table doesn't have it. */
export const findEntry = <Entry>(table: Readonly<Record<string, Entry>>, key: string | null | undefined) =>
  key && Object.hasOwn(table, key) ? table[key] : undefined;

/**
 * Typed by `BuyBoxStatus`, so a status missing here is a type error.
 */
export const BUY_BOX_STATUSES: Record<BuyBoxStatus, RepricerStatus> = {
  winning: {
    label: "Winning",
    tone: "positive",
    help: "You held the featured offer when it was last observed.",
  },
  not_winning: {
    label: "Not winning",
    tone: "negative",
    help: "Another offer held the featured offer when it was last observed.",
  },
  suppressed: {
    label: "Suppressed",
    tone: "warning",
    help: "Amazon showed no featured offer (Buy Box suppressed) when it was last observed.",
  },
  unknown: {
    label: "Unknown",
    tone: "neutral",
    help: "No competitor data yet: Amazon sends offer changes only for ASINs you have an active offer on, or refresh competitors.",
  },
};

/**
 * Takes any string, because the value comes from the service. Unlisted ones get the "Unknown"
 * entry with its help.
 */
export const getBuyBoxStatus = (status: string) =>
  findEntry(BUY_BOX_STATUSES, status) ?? BUY_BOX_STATUSES.unknown;

export const REPRICER_STOCK_STATUSES: Record<RepricerStockStatus, RepricerStatus> = {
  in_stock: { label: "In stock", tone: "positive" },
  low: { label: "Low stock", tone: "warning" },
  out_of_stock: { label: "Out of stock", tone: "negative" },
  unknown: { label: "Unknown", tone: "neutral" },
};

/**
 * Keyed by plain strings, so the compiler doesn't check that the list is complete.
 * `DecisionStatusBadge` shows an unlisted status as it is.
 */
export const DECISION_STATUSES: Record<string, RepricerStatus> = {
  computed: {
    label: "Ready to submit",
    tone: "info",
    help: "Computed from stored data; Zanquill hasn't sent anything yet.",
  },
  no_change: { label: "No change", tone: "neutral", help: "The strategy keeps the current price." },
  blocked: { label: "Blocked", tone: "warning", help: "A problem keeps the price (see the diagnostics)." },
  submitted: {
    label: "Submitted",
    tone: "positive",
    help: "Amazon accepted the change for processing. It usually shows on Amazon within minutes; Amazon doesn't guarantee when.",
  },
  accepted: { label: "Accepted", tone: "positive", help: "The marketplace accepted the change." },
  failed: { label: "Failed", tone: "negative", help: "Not applied. Zanquill doesn't retry it on its own." },
  pending: {
    label: "Pending",
    tone: "warning",
    help: "Not sent (Amazon throttled it, or Zanquill re-read the listing first). The next decision tries again.",
  },
  unknown: {
    label: "Outcome unknown",
    tone: "warning",
    help: "Amazon's answer never arrived (server error or timeout). Zanquill re-reads the listing before any further change.",
  },
};

const DECISION_TRIGGER_LABELS = {
  event: "Competitor change",
  replay: "Replay",
  settings_change: "Settings change",
  manual: "Manual",
  workflow: "Workflow",
  schedule: "Schedule",
  hyperdrive: "Priority repricing",
  diagnostics: "Diagnostics",
};

/**
 * Makes a readable label from a key: "price_change" becomes "price change" and is then
 * capitalized. Null, undefined and empty keys give "Unknown".
 */
export const repricerLabel = (key: string | null | undefined) =>
  key ? capitalize(key.replaceAll("_", " ").trim()) : "Unknown";

/**
 * Prefers the table, because some triggers have a name that the key doesn't give: "event" is shown
 * as "Competitor change".
 */
export const getTriggerLabel = (trigger: string) =>
  findEntry(DECISION_TRIGGER_LABELS, trigger) ?? repricerLabel(trigger);

/**
 * Shows "Unknown" when the amount can't be formatted, so callers can render the result without a
 * check.
 */
export const repricerMoney = (amount: unknown, currency?: string | null) =>
  formatCurrency(amount, currency) ?? "Unknown";

/**
 * These pairs have the shape of `Choice` in `controls.tsx`, so they can be used as select options.
 */
export const CHANNELS: readonly { value: RepricerChannel; label: string }[] = [
  { value: "amazon", label: "Amazon" },
  { value: "walmart", label: "Walmart" },
];

export const getChannelName = (channel: string) => (channel === "amazon" ? "Amazon" : "Walmart");

/**
 * Names that take precedence in `repricerMarketplaceName`. Other marketplaces are named after
 * their domain, so "amazon.de" becomes "Amazon.de".
 */
export const REPRICER_MARKETPLACES = {
  ATVPDKIKX0DER: "Amazon US",
  A2EUQ1WTGCTBG2: "Amazon CA",
  A1AM78C64UM0Y8: "Amazon MX",
  WALMART_US: "Walmart US",
};

/** Returns a name such as "Amazon US" or "Amazon.de". */
export const repricerMarketplaceName = (id: string | null | undefined) =>
  findEntry(REPRICER_MARKETPLACES, id) ??
  getMarketplaceDomain(id, id || "Unknown").replace(/^amazon/, "Amazon");

/**
 * Links to the product on its marketplace, or returns null if no link can be built. A channel
 * other than "walmart", including null, is treated as Amazon.
 */
export function productPageUrl(
  channel: string | null,
  itemId: string | null,
  marketplaceId: string | null,
): string | null {
  if (!itemId) return null;
  // Walmart links are built only from all-digit ids: "12345" gives a link and "12a45" gives null.
  if (channel === "walmart") return /^\d+$/.test(itemId) ? `https://www.walmart.com/ip/${itemId}` : null;
  // The id is encoded so that a character such as "/" can't change the path.
  return `https://www.${getMarketplaceDomain(marketplaceId)}/dp/${encodeURIComponent(itemId)}`;
}

export const getListingPath = (settingsId: string) => `/repricer/listings/${encodeURIComponent(settingsId)}`;

export const REPRICER_NOTES = {
  hyperdrive:
    "Priority repricing submits prices as often as Amazon's rate limits allow for prioritised listings (as often as every ~10 s). Amazon doesn't guarantee when a price change becomes visible; it usually takes minutes.",
  maven:
    "The Profit optimiser is deterministic optimisation on your own data. No AI model receives your Amazon data.",
};

/**
 * The keys contain a dot, which `repricerLabel` would leave in the text, so known limits are named
 * here.
 */
const PLAN_LIMIT_KEYS = {
  "repricer.max_ai_listings": "Listings on the Profit optimiser",
  "repricer.max_fast_listings": "Priority repricing listings",
  "repricer.max_workflows": "Workflows",
};

export const planLimitLabel = (key: string) => findEntry(PLAN_LIMIT_KEYS, key) ?? repricerLabel(key);

/**
 * A missing limit means unlimited: 3 used gives "3 of unlimited". A limit of 0 is kept and gives
 * "3 of 0".
 */
export const planUsageText = ({ limit, used }: PlanLimitUsage) => `${used} of ${limit ?? "unlimited"}`;

/**
 * `as const` keeps each variant as a literal type instead of widening it to string, so it can be
 * passed to a badge.
 */
const AUTOMATION_STATES = {
  on: {
    variant: "up",
    label: "Automatic repricing on",
    sentence: "Automatic repricing is on: enabled listings get new prices from their strategy.",
  },
  waiting: {
    variant: "caution",
    label: "Automatic repricing not running",
    sentence:
      "Automatic repricing is authorized, but automatic price updates aren't switched on for your workspace yet.",
  },
  off: {
    variant: "info",
    label: "Automatic repricing off",
    sentence: "Automatic repricing is off: prices change only when you submit them.",
  },
} as const;

/** Whether prices are sent automatically. */
export const isAutomationActive = (automation: RepricerAutomation | null) =>
  Boolean(automation?.enabled && automation.scheduled && automation.can_enable);

/**
 * Chooses the state from the most specific case to the most general. `describeSending` calls this
 * only when the automation is enabled, scheduled and allowed, so it then returns the sentence of
 * `on`.
 */
export function automationState({ enabled, scheduled, can_enable, can_enable_reason }: RepricerAutomation) {
  // Comes first because the service's own reason says more than the fixed sentences. Without a
  // reason, the checks below decide.
  if (enabled && !can_enable && can_enable_reason)
    return {
      variant: "caution",
      label: "Automatic repricing is waiting for Amazon",
      sentence: can_enable_reason,
    } as const;
  if (!enabled) return AUTOMATION_STATES.off;
  // Enabled but not scheduled means that the user has authorized repricing while the workspace
  // doesn't run it yet.
  return scheduled ? AUTOMATION_STATES.on : AUTOMATION_STATES.waiting;
}

/**
 * Says what happens to prices when settings change. `fallback` is the text to return if prices aren't sent
 * automatically.
 */
export const describeSending = (
  automation: RepricerAutomation | null,
  fallback = "Nothing is sent to Amazon.",
) => (automation && isAutomationActive(automation) ? automationState(automation).sentence : fallback);
