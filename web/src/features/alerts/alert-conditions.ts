import { alertMetricPlane } from "#core/api/plane.ts";
import type { AlertChannel, AlertMetric, AlertOperator } from "#core/api/records/alerts.ts";

/** A condition that the user can choose, with its Amazon metric, its Keepa metric or both. */
export interface AlertConditionType {
  key: string;
  label: string;
  help: string;
  amazonMetric?: AlertMetric;
  keepaMetric?: AlertMetric;
  /** How values are formatted. A condition with the unit "flag" is only an event if `isEvent` is also set. */
  unit: "dollars" | "rank" | "count" | "percent" | "score" | "flag";
  /** The help text of the value field. Events don't have that field, so their text says when the user is notified. */
  hint: string;
  /** For each metric, the singular noun for what it counts, such as "offer". */
  nouns?: Partial<Record<string, string>>;
  /** The words to show instead of the values 1, 2 and so on. */
  valueLabels?: readonly string[];
  /** The only operator that this condition allows, and the error for any other. */
  operatorRule?: { operator: AlertOperator; errorMessage: string };
  /** Whether this is an event. Events have no value to enter, and are sent as "above 0". */
  isEvent?: true;
}

const DOLLARS = { unit: "dollars", hint: "Dollars, e.g. 19.99" } as const;
const PERCENT = { unit: "percent", hint: "Percent, e.g. 30" } as const;
const EVENT = { unit: "flag", isEvent: true, hint: "Notifies once when this becomes true." } as const;

export const ALERT_CONDITION_TYPES: readonly AlertConditionType[] = [
  {
    key: "buy_box",
    label: "Buy Box price",
    help: "The featured offer's price, including shipping.",
    amazonMetric: "buy_box_price",
    keepaMetric: "keepa_buy_box_price",
    ...DOLLARS,
  },
  {
    key: "rank",
    label: "Sales rank",
    help: "Best Sellers Rank: a lower number sells faster.",
    amazonMetric: "bsr",
    keepaMetric: "keepa_bsr",
    unit: "rank",
    hint: "A rank: lower is better selling.",
  },
  {
    key: "sellers",
    label: "Number of sellers",
    help: "How many sellers offer the product new.",
    amazonMetric: "offer_count",
    keepaMetric: "keepa_seller_count",
    unit: "count",
    hint: "Number of sellers",
    nouns: { offer_count: "offer", keepa_seller_count: "seller" },
  },
  {
    key: "profit",
    label: "Your profit per unit",
    help: "Uses your costs and Amazon's fees. Save your buy cost in the product's lead first.",
    amazonMetric: "profit",
    ...DOLLARS,
  },
  {
    key: "roi",
    label: "Your ROI",
    help: "Return on investment, in percent. Save your buy cost in the product's lead first.",
    amazonMetric: "roi_pct",
    ...PERCENT,
  },
  {
    key: "eligibility",
    label: "Your eligibility changes",
    help: "When you become able (or unable) to sell it.",
    amazonMetric: "eligibility",
    unit: "flag",
    hint: "Notifies when your eligibility changes (for example from eligible to restricted).",
    valueLabels: ["eligible", "restricted"],
    operatorRule: { operator: "changed", errorMessage: "Eligibility can only alert when it changes" },
  },
  {
    key: "amazon_price",
    label: "Amazon's own price",
    help: "When Amazon itself sells the product.",
    keepaMetric: "keepa_amazon_price",
    ...DOLLARS,
  },
  {
    key: "lowest_ever",
    label: "Price reaches its lowest ever",
    help: "Fires when the price hits a new historical low.",
    keepaMetric: "keepa_historical_low",
    ...EVENT,
    hint: "Notifies each time the price hits a new low.",
  },
  {
    key: "amazon_selling",
    label: "Amazon starts selling it",
    help: "Fires when Amazon appears as a seller.",
    keepaMetric: "keepa_amazon_returns",
    ...EVENT,
  },
  {
    key: "volatility",
    label: "Price swings",
    help: "How much the price moved over the last 30 days, in percent.",
    keepaMetric: "keepa_volatility",
    ...PERCENT,
  },
  {
    key: "competition",
    label: "Competition score",
    help: "0-100; higher means less competition.",
    keepaMetric: "keepa_competition_score",
    unit: "score",
    hint: "0 to 100",
  },
];

export const ALERT_METRICS = ALERT_CONDITION_TYPES.flatMap(({ amazonMetric, keepaMetric }) => [
  amazonMetric,
  keepaMetric,
]).filter((metric) => metric !== undefined);

/** Returns undefined for metrics that can no longer be chosen. */
export const findAlertCondition = (metric: string) =>
  ALERT_CONDITION_TYPES.find(
    ({ amazonMetric, keepaMetric }) => amazonMetric === metric || keepaMetric === metric,
  );

/** Returns the key of the condition to select for a metric. */
export const alertConditionTypeOf = (metric: string): string => findAlertCondition(metric)?.key ?? "buy_box";

/** Returns the Keepa metric if the condition has one and Keepa is available. Otherwise, returns the Amazon metric. */
export const alertMetricForType = (
  type: AlertConditionType,
  keepaAvailable: boolean,
): AlertMetric | undefined => (keepaAvailable && type.keepaMetric) || type.amazonMetric;

export const alertTypeUnavailableReason = (type: AlertConditionType, keepaAvailable: boolean) =>
  alertMetricForType(type, keepaAvailable)
    ? undefined
    : "needs Keepa, which isn't available to this workspace";

export const alertConditionGroups = (keepaAvailable: boolean) => [
  {
    label: "From your Amazon account",
    types: ALERT_CONDITION_TYPES.filter(({ amazonMetric }) => amazonMetric),
  },
  {
    label: keepaAvailable ? "With Keepa" : "With Keepa (off: connect Keepa on the Integrations page)",
    types: ALERT_CONDITION_TYPES.filter(({ amazonMetric }) => !amazonMetric),
  },
];

export const ALERT_OPERATORS: readonly AlertOperator[] = ["lt", "gt", "change_pct", "changed"];

export const ALERT_OPERATOR_LABELS: Record<AlertOperator, string> = {
  lt: "drops below",
  gt: "rises above",
  change_pct: "moves by at least (%)",
  changed: "changes at all",
};

export const ALERT_OPERATOR_HELP: Record<AlertOperator, string> = {
  lt: "Notifies once when it goes below the value; again only after it has come back up.",
  gt: "Notifies once when it goes above the value; again only after it has come back down.",
  change_pct:
    "Notifies when it has moved this many percent since the last alert (or since the rule was saved).",
  changed: "Notifies whenever the value is different from the last check.",
};

export const ALERT_CHANNELS: readonly AlertChannel[] = ["in_app", "email", "discord"];

export const ALERT_CHANNEL_LABELS: Record<AlertChannel, string> = {
  in_app: "In-app",
  email: "Email",
  discord: "Discord",
};

export const alertChannelsForMetric = (metric: string): AlertChannel[] =>
  ALERT_CHANNELS.filter((channel) => channel !== "discord" || alertMetricPlane(metric) === "amazon");

export const DEFAULT_COOLDOWN_MINUTES = 360;
