/** A flag sums up one of the checks to make before buying a product. */

import type { RiskAnalysisSection } from "#core/api/records/research.ts";
import { oneOf } from "#ui/controls/choices.ts";
import type { Tone } from "#ui/display/tone.tsx";

/** Worst first. */
const STATUSES = ["bad", "warn", "unknown", "info", "ok"] as const;
export type FlagStatus = (typeof STATUSES)[number];

export const FLAG_STATUSES: Record<FlagStatus, { label: string; tone: Tone; one: string; many: string }> = {
  bad: { label: "Problem", tone: "fail", one: "problem", many: "problems" },
  warn: { label: "Check", tone: "warn", one: "to check", many: "to check" },
  unknown: { label: "Unknown", tone: "unknown", one: "unknown", many: "unknown" },
  info: { label: "Note", tone: "neutral", one: "note", many: "notes" },
  ok: { label: "Clear", tone: "pass", one: "clear", many: "clear" },
};

export const rankOf = (status: FlagStatus) => STATUSES.indexOf(status);
export const statusNamed = (name: string): FlagStatus => oneOf(STATUSES, name) ?? "unknown";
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
  details: string[];
  links: { href: string; label: string }[];
  section?: RiskAnalysisSection;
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

export const flagCounts = (flags: readonly ProductFlag[]) =>
  STATUSES.flatMap((status) => {
    const count = flags.filter((flag) => flag.status === status).length;
    const { one, many } = FLAG_STATUSES[status];
    return count === 0 ? [] : { status, count, text: `${count} ${count === 1 ? one : many}` };
  });

export const concernFlags = (flags: readonly ProductFlag[], limit = 4) =>
  flags.filter(isConcern).slice(0, limit);
