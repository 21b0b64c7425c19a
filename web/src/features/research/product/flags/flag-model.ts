/** A flag sums up one of the checks to make before buying a product. */

import type { RiskAnalysisSection } from "#core/api/records/research.ts";
import { findKnownValue } from "#ui/controls/select-options.ts";
import type { Tone } from "#ui/display/tone.tsx";

/** Worst first. */
const STATUSES = ["bad", "warn", "unknown", "info", "ok"] as const;
/**
 * Derived from the array, so a new status needs one entry there, and the `Record` below then fails
 * to compile until it has a label and tone.
 */
export type FlagStatus = (typeof STATUSES)[number];

export const FLAG_STATUSES: Record<
  FlagStatus,
  { label: string; tone: Tone; singular: string; plural: string }
> = {
  bad: { label: "Problem", tone: "fail", singular: "problem", plural: "problems" },
  warn: { label: "Check", tone: "warn", singular: "to check", plural: "to check" },
  unknown: { label: "Unknown", tone: "unknown", singular: "unknown", plural: "unknown" },
  info: { label: "Note", tone: "neutral", singular: "note", plural: "notes" },
  ok: { label: "Clear", tone: "pass", singular: "clear", plural: "clear" },
};

/**
 * 0 is the worst ("bad") and 4 the best ("ok"), so a smaller number means a more serious flag.
 */
export const getStatusRank = (status: FlagStatus) => STATUSES.indexOf(status);
/**
 * A status name that isn't in the list becomes "unknown" instead of passing as clear.
 */
export const toFlagStatus = (name: string): FlagStatus => findKnownValue(STATUSES, name) ?? "unknown";
/**
 * Accepts anything with a status, so it also works on a seller-pattern result that isn't a full
 * flag.
 */
export const isConcern = ({ status }: { status: FlagStatus }) => status === "bad" || status === "warn";

export interface IpCheckLine {
  status: FlagStatus;
  text: string;
  note?: string;
}

export interface ProductFlag {
  id: string;
  name: string;
  status: FlagStatus;
  /** A few words next to the name. */
  fact: string;
  /**
   * Full sentences without duplicates, in the order in which the findings were added.
   */
  details: string[];
  links: { href: string; label: string }[];
  section?: RiskAnalysisSection;
  /**
   * Set only on the "ip" flag, and always with both lines, even if a check didn't run.
   */
  ip?: { complaints: IpCheckLine; patterns: IpCheckLine };
}

/** Flags with the same status are shown in this order. */
export const FLAG_CATALOGUE = new Map([
  ["eligibility", "Eligibility"],
  ["ip", "IP risk"],
  ["hazmat", "Hazmat"],
  ["dangerous_goods", "Dangerous goods"],
  ["amazon_on_listing", "Amazon on listing"],
  ["private_label", "Private label"],
  ["seller_competition", "Seller competition"],
  ["featured_offer", "Featured Offer"],
  ["profit", "Profit"],
  ["fees", "Fees"],
  ["sales_rank", "Sales rank"],
  ["price_swings", "Price swings"],
  ["brand", "Brand"],
  ["multipack", "Multipack"],
  ["size", "Size"],
  ["meltable", "Meltable"],
  ["variations", "Variations"],
]);

/**
 * Goes through the statuses rather than the flags, so the counts come out worst first whatever the
 * input order. Two "bad" flags and one "warn" give "2 problems" and "1 to check"; statuses without
 * flags are skipped.
 */
export const flagCounts = (flags: readonly ProductFlag[]) =>
  STATUSES.flatMap((status) => {
    const count = flags.filter((flag) => flag.status === status).length;
    const { singular, plural } = FLAG_STATUSES[status];
    return count === 0 ? [] : { status, count, text: `${count} ${count === 1 ? singular : plural}` };
  });

/**
 * Keeps the input order, so the list must already be sorted for the limit to keep the worst flags.
 */
export const concernFlags = (flags: readonly ProductFlag[], limit = 4) =>
  flags.filter(isConcern).slice(0, limit);
