/** Text for all pages that show posted money. The service calculates the figures. */

import { toCurrencyCode, toNumberOrNull } from "#shared/format.ts";
import { parseCalendarDay, shortDayLabel } from "../filter/date-range.ts";

/**
 * "none" covers a result of exactly zero as well as an unknown or unposted one.
 */
export type ProfitVerdict = "none" | "up" | "down";

export const NOTHING_POSTED = "Nothing posted yet";
export const NOTHING_POSTED_IN_PERIOD = "Nothing posted yet in this period";

/**
 * The keys are the profit sources that the service names. profitSourceInfo looks them up and falls
 * back to "none".
 */
export const PROFIT_SOURCES = {
  settlement: {
    label: "Amazon settlement reports",
    explanation:
      "Built from Amazon's settlement (payout) reports, uploaded or imported from your Amazon account.",
  },
  transactions: {
    label: "Your Amazon account",
    explanation: "Built from the transactions Amazon posted to your seller account.",
  },
  mixed: {
    label: "Settlement reports, then your Amazon account",
    explanation:
      "Settlement reports up to the latest settlement, then transactions from your Amazon account after it. No day counts twice.",
  },
  none: {
    label: NOTHING_POSTED,
    explanation: "No settlement report or Amazon transaction covers this period yet.",
  },
};

/**
 * Matches whole source names exactly, including their case. Any other text goes through
 * PLAIN_TERMS instead.
 */
const SOURCE_NAMES = new Map([
  ...["amazon_spapi", "spapi", "sp_api", "transactions"].map((key) => [key, "Your Amazon account"] as const),
  ["settlement", "Amazon settlement reports"],
  ["settlements", "Amazon settlement reports"],
  ["mixed", PROFIT_SOURCES.mixed.label],
  ["cost_lots", "Your buy costs"],
  ["ledger+costs", "Amazon payouts minus your buy costs"],
  ["keepa", "Keepa"],
  ["demo", "Sample data"],
  ["sample", "Sample data"],
  ["upload", "Files you uploaded"],
  ["manual", "Entered by you"],
]);

/** Replaces the service's technical terms with plain English. The order matters. */
const PLAIN_TERMS: [RegExp, string][] = [
  [
    /Settlement reports, then (Amazon )?Finances API transactions after the latest settlement/gi,
    PROFIT_SOURCES.mixed.label,
  ],
  [/Amazon settlement\/transactions/gi, "Amazon payouts"],
  [/(Amazon )?Finances API transactions/gi, "your Amazon account"],
  [
    /Amazon SP-API \(seller-authorized\)|SP-API Finances|SP-API|Finances API|Orders API|FBA Inventory API/g,
    "your Amazon account",
  ],
  [/amazon_spapi/g, "your Amazon account"],
  [/\bcost lots?\b/gi, "buy costs"],
  [/^your/, "Your"],
];

/**
 * These keys are the app's own. metricDefinition reaches them through METRIC_ALIASES, so a new
 * entry can't be found by it until an alias points to it.
 */
export const METRIC_DEFINITIONS = {
  revenue: {
    label: "Revenue",
    definition: "Product sales Amazon posted in the period, before fees and refunds.",
  },
  net_profit: {
    label: "Net profit",
    definition:
      "Revenue, refunds, Amazon fees, advertising, promotions, reimbursements and other posted amounts, minus your buy costs for the units sold.",
  },
  gross_profit: {
    label: "Gross profit",
    definition:
      "Revenue plus refunds minus your buy costs for the units sold. Unknown while any sold unit has no buy cost.",
  },
  amazon_fees: {
    label: "Amazon fees",
    definition:
      "Every fee Amazon posted in the period except advertising: referral, FBA fulfillment, storage, closing and other fees (fee refunds net off).",
  },
  ad_spend: {
    label: "Advertising",
    definition:
      "Advertising charges Amazon deducted from your payouts, shown on their own (not inside Amazon fees). Amazon Ads itself isn't connected, so spend billed to a card is not here.",
  },
  cogs: {
    label: "Cost of goods",
    definition: "Your buy costs for the units sold, oldest batch first (FIFO, landed cost).",
  },
  cash_flow: {
    label: "Cash flow",
    definition:
      "An estimate: the net amount Amazon posted in the period minus what you paid for stock. It is not profit, and not the same as the deposits Amazon paid out.",
  },
  stock_at_cost: {
    label: "Stock at cost",
    definition: "Units you hold, valued at what you paid for them (oldest batch first, landed cost).",
  },
  margin: { label: "Margin", definition: "Net profit as a share of revenue." },
  units: { label: "Units sold", definition: "Units in the sales Amazon posted in the period." },
};

/**
 * Maps the service's keys to definitions, several to one where names differ: "fees_total" and
 * "amazon_fees" share an entry. A definition's own key works only if it is listed here, which
 * "stock_at_cost" isn't.
 */
const METRIC_ALIASES = new Map<string, keyof typeof METRIC_DEFINITIONS>([
  ["revenue", "revenue"],
  ["net_profit", "net_profit"],
  ["gross_profit", "gross_profit"],
  ["fees_total", "amazon_fees"],
  ["amazon_fees", "amazon_fees"],
  ["ad_spend", "ad_spend"],
  ["advertising", "ad_spend"],
  ["cogs", "cogs"],
  ["cash_flow", "cash_flow"],
  ["inventory_value", "stock_at_cost"],
  ["value_at_cost", "stock_at_cost"],
  ["margin", "margin"],
  ["margin_pct", "margin"],
  ["units", "units"],
]);

/**
 * Lists zones whose city would be a poor or unfamiliar name for the time. Other zones get a name
 * made from their last part by marketplaceDaysLabel.
 */
export const MARKETPLACE_ZONE_NAMES: Record<string, string> = {
  "America/Los_Angeles": "Pacific Time",
  "America/Denver": "Mountain Time",
  "America/Chicago": "Central Time",
  "America/New_York": "Eastern Time",
  "America/Toronto": "Eastern Time",
  "America/Mexico_City": "Mexico City time",
  "America/Sao_Paulo": "Brasília time",
  "Europe/London": "UK time",
  "Europe/Berlin": "Central European time",
  "Europe/Paris": "Central European time",
  "Europe/Madrid": "Central European time",
  "Europe/Rome": "Central European time",
  "Asia/Tokyo": "Japan time",
  "Australia/Sydney": "Sydney time",
  UTC: "UTC",
};

/**
 * Turns an amount, as a number or numeric text, into a verdict: a posted "-3.2" gives "down".
 */
export function verdictOf(amount: unknown, posted?: boolean): ProfitVerdict {
  // Without posted, the amount is ignored, so a figure for a period that has no postings can't
  // produce a verdict.
  const profit = posted ? toNumberOrNull(amount) : null;
  // Catches both null and 0, since neither is a profit or a loss.
  if (!profit) return "none";
  return profit > 0 ? "up" : "down";
}

/**
 * Narrows the type too, so after this check verdictSentence has only "up" and "down" left to tell
 * apart.
 */
export const hasVerdict = (verdict?: ProfitVerdict | null): verdict is "up" | "down" =>
  verdict === "up" || verdict === "down";

/**
 * A note to show next to profit. It isn't needed in the United States, where Amazon collects and pays the sales tax.
 */
export const getVatNote = (currency?: string | null): string | null =>
  toCurrencyCode(currency) === "USD" ? null : "VAT isn't deducted. Subtract what you owe from these figures.";

interface VerdictContext {
  /**
   * Counts as false when it is left out of an options object that is passed.
   */
  posted?: boolean;
  /** Whether some of the sold units have no buy cost yet. */
  partial?: boolean;
  /**
   * Starts the sentence, so it needs a capital letter, as in "Kitchen lost money in this period".
   */
  subject?: string;
}

/**
 * The checks run from the strongest reservation to the weakest: nothing posted, then incomplete
 * costs, then no verdict. The default applies only if the second argument is missing altogether;
 * an object without posted leads to the first sentence.
 */
export function verdictSentence(
  verdict?: ProfitVerdict | null,
  { posted, partial, subject = "The business" }: VerdictContext = { posted: true },
): string {
  if (!posted) return `${NOTHING_POSTED_IN_PERIOD}: no verdict until Amazon posts money for these days`;
  // Comes before the verdict, because missing buy costs inflate profit and an "up" could really be
  // a loss.
  if (partial) return "Cost of goods is incomplete, so profit looks higher than it is";
  if (!hasVerdict(verdict)) return "No profit or loss to report for this period";
  return `${subject} ${verdict === "up" ? "made" : "lost"} money in this period`;
}

/**
 * A missing or unknown source, such as "ledger", gets the "Nothing posted yet" entry, so callers
 * needn't handle null. The cast only satisfies the type checker; the fallback does the work.
 */
export const profitSourceInfo = (source?: string | null) =>
  PROFIT_SOURCES[source as keyof typeof PROFIT_SOURCES] ?? PROFIT_SOURCES.none;

/**
 * Names the source of a figure for the user. An exact key wins; otherwise the text is rewritten
 * term by term.
 */
export function moneySourceLabel(source?: string | null): string {
  if (!source) return "Unknown source";
  // Each pattern works on the result of the one before. "Amazon SP-API (seller-authorized)" first
  // becomes "your Amazon account", and the last pattern then capitalizes it because it starts the
  // text. Long phrases must come before the shorter terms they contain, or the short ones would
  // break them up.
  return (
    SOURCE_NAMES.get(source) ??
    PLAIN_TERMS.reduce((text, [technical, plain]) => text.replace(technical, plain), source)
  );
}

export function metricDefinition(metric: string) {
  // An unlisted metric gives null, which leaves it to the caller to show no explanation.
  const key = METRIC_ALIASES.get(metric);
  return key ? METRIC_DEFINITIONS[key] : null;
}

export function marketplaceDaysLabel(zone?: string | null): string {
  if (!zone) return "Days in your marketplace's time zone";
  // "America/Argentina/Buenos_Aires" isn't in the list, so its last part gives "Buenos Aires
  // time". Splitting a string yields at least one part, which is why the assertion holds.
  const name = MARKETPLACE_ZONE_NAMES[zone] ?? `${zone.split("/").at(-1)!.replaceAll("_", " ")} time`;
  return `Days in ${name} (your marketplace)`;
}

/** Returns text such as "Mar 1 – Mar 31, 2024". If both days are in the same year, the year appears only once. */
export function formatDayRange(start?: string | null, end?: string | null): string | null {
  // Cuts "2024-03-05T10:00" to "2024-03-05". The day is taken as written, without converting
  // between time zones. A missing time becomes an empty text, which is no valid day.
  const [firstDay = "", lastDay = ""] = [start, end].map((time) => time?.slice(0, 10));
  // One invalid end makes the whole range null, rather than showing half of it.
  if (!parseCalendarDay(firstDay) || !parseCalendarDay(lastDay)) return null;
  const lastDayText = shortDayLabel(lastDay, { withYear: true });
  // Compares the days after cutting, so two times on the same day show as a single day.
  if (firstDay === lastDay) return lastDayText;
  const isSameYear = firstDay.slice(0, 4) === lastDay.slice(0, 4);
  // The first day carries its year only if it differs from the last: "Dec 30, 2023 – Jan 5, 2024".
  return `${shortDayLabel(firstDay, { withYear: !isSameYear })} – ${lastDayText}`;
}
