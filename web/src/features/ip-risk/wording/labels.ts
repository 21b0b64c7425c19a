/** The labels for the codes in an assessment. */
import type {
  IpRiskAlternative,
  IpRiskAssessment,
  IpRiskEvent,
  IpRiskEventType,
  IpRiskSeller,
  NamedSeller,
} from "#core/api/records/ip-risk.ts";
import type { Tone } from "#ui/display/tone.tsx";
import { ipRiskWindowLabel } from "../vocabulary.ts";

/** Values by code. Some may be missing, because a newer service can send codes that aren't listed here. */
type ByCode<Value = string> = Partial<Record<string, Value>>;

/**
 * The numeric level ranks the strengths from 1 to 3, alongside the text to show.
 */
export const IP_RISK_STRENGTHS = {
  weak: { label: "Weak", level: 1 },
  moderate: { label: "Moderate", level: 2 },
  strong: { label: "Strong", level: 3 },
};

const IP_RISK_CONFIDENCE_LABELS: ByCode = {
  low: "Low data confidence",
  moderate: "Moderate data confidence",
  high: "High data confidence",
};

export const IP_RISK_OFFER_COVERAGE_LABELS: ByCode = {
  none: "No offer history",
  partial: "Partial offer history",
  moderate: "Most offers covered",
  good: "Offer history covered",
};

export const IP_RISK_LIKELIHOOD_LABELS: ByCode = {
  likely: "Likely",
  possible: "Possible",
  unlikely: "Unlikely",
  ruled_out: "Ruled out",
};

/**
 * Uses the same codes as the likelihood labels, so a new code needs an entry in both tables.
 * Unlikely and ruled-out causes share a tone and differ only by label.
 */
export const IP_RISK_LIKELIHOOD_TONES: ByCode<Tone> = {
  likely: "warn",
  possible: "neutral",
  unlikely: "unknown",
  ruled_out: "unknown",
};

/**
 * Typed by the affiliation union rather than ByCode, so leaving out a known code is a type error
 * and a lookup needs no fallback.
 */
export const IP_RISK_AFFILIATION_LABELS: Record<IpRiskSeller["affiliation"], string> = {
  possible: "Possibly brand-affiliated",
  unverified: "Relationship unverified",
  none: "Not identified",
};

export const IP_RISK_TREND_LABELS: ByCode = {
  rising: "Rising",
  falling: "Falling",
  flat: "Flat",
  volatile: "Volatile",
  unknown: "Unknown",
};

export const IP_RISK_PARTICIPATION_LABELS: ByCode = {
  active: "Active",
  not_seen_recently: "Not seen recently",
  unknown: "Unknown",
};

/**
 * Requires a title for each event type; adding a type to the union fails type checking until it is
 * titled here.
 */
export const IP_RISK_EVENT_TITLES: Record<IpRiskEventType, string> = {
  seller_drop: "Seller-count drop",
  oscillation: "Rapid fluctuation",
  short_lived_entrant: "Short visit",
  coordinated_exit: "Sellers left together",
  seller_return: "Seller returned",
  buy_box_shift: "Buy Box shift",
  amazon_entry: "Amazon started selling",
  amazon_exit: "Amazon stopped selling",
  stockout: "Out of stock",
  coverage_gap: "Gap in Keepa's data",
  variation_change: "Variation change",
};

/**
 * Event types that isContextEvent accepts. Types outside this set, such as seller_drop or
 * buy_box_shift, return false.
 */
const IP_RISK_CONTEXT_EVENTS = new Set<IpRiskEventType>([
  "amazon_entry",
  "amazon_exit",
  "stockout",
  "coverage_gap",
  "variation_change",
]);

export const isContextEvent = ({ type }: Pick<IpRiskEvent, "type">) => IP_RISK_CONTEXT_EVENTS.has(type);

export const IP_RISK_DROP_KINDS: ByCode = {
  crash: "Sudden mass drop",
  drop: "Sudden drop",
  decline: "Persistent decline",
  gradual: "Gradual decline",
  uncertain: "Drop, timing unknown",
  rapid_churn: "Rapid fluctuation",
};

/**
 * The tone depends only on whether the event is a finding, but the label also depends on kind.
 * Rapid churn is tested first because it has its own wording in both cases and ignores strength.
 */
export function ipRiskEventBadge({
  kind,
  finding,
  strength,
}: Pick<IpRiskEvent, "kind" | "finding" | "strength">): { label: string; tone: Tone } {
  const tone = finding ? "warn" : "neutral";
  if (kind === "rapid_churn") return { label: finding ? "Worth investigating" : "Noted", tone };
  if (!finding) return { label: "Noted, not an anomaly", tone };
  // Any strength other than "strong", including a missing one, reads as moderate.
  return { label: strength === "strong" ? "Strong anomaly" : "Moderate anomaly", tone };
}

/**
 * Uses || so that a name of only spaces, which trims to an empty string, falls back to the seller
 * ID.
 */
export const ipRiskSellerName = ({ is_amazon, name, seller_id }: NamedSeller) =>
  is_amazon ? "Amazon" : name?.trim() || seller_id;

/**
 * An empty label counts as missing, and the text is then derived from the number of days.
 */
export const getWindowLabel = ({ window }: IpRiskAssessment) =>
  window.label || ipRiskWindowLabel(window.days);

/**
 * The service's own label wins. If it is empty and the level isn't in the table, the result is
 * undefined.
 */
export const getConfidenceLabel = ({ label, level }: IpRiskAssessment["confidence"]) =>
  label || IP_RISK_CONFIDENCE_LABELS[level];

/**
 * Filters before slicing, so uncounted indicators don't use up the limit. The incoming order is
 * kept rather than sorted here.
 */
export const topIndicators = ({ indicators }: IpRiskAssessment, limit = 4) =>
  indicators.filter(({ counted }) => counted).slice(0, limit);

/**
 * Returns the first counted indicator of the group, or undefined if the group has none.
 */
export const countedIndicatorInGroup = ({ indicators }: IpRiskAssessment, group: string) =>
  indicators.find((indicator) => indicator.counted && indicator.group === group);

/**
 * Resolves the event's alternative keys to full records in the order the event lists them. Keys
 * without a matching record are dropped.
 */
export const eventAlternatives = (
  { alternatives }: IpRiskAssessment,
  event: IpRiskEvent,
): IpRiskAlternative[] =>
  (event.alternatives ?? [])
    .map((key) => alternatives.find((alternative) => alternative.key === key))
    .filter((alternative) => alternative !== undefined);
