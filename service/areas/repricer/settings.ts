import type { CostOverrides, LimitRule } from "#core/api/records/repricer.ts";
import type { RepricerChannel } from "#core/api/records/repricer-strategies.ts";
import { DAY } from "#service/kernel/clock.ts";
import { type Random, random, uuidOf } from "#service/kernel/random.ts";
import { stateOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { accountOf } from "#service/shop/account.ts";
import type { Cents } from "#service/shop/money.ts";
import { isSeeded } from "#service/shop/seed.ts";
import { isListed, type ListedSku, type Prices } from "#service/shop/sku.ts";
import { defaultStrategy, templateId } from "./strategies.ts";
import { walmartItems } from "./walmart.ts";

/** A price that holds in place of the strategy. */
export interface FixedPrice {
  price: Cents;
  /** Null until somebody resumes. */
  until: number | null;
}

/** What the repricer keeps of a listing. Its price and manual limits are the offer's own. */
export interface Settings {
  id: string;
  channel: RepricerChannel;
  sku: string;
  strategyId: string | null;
  enabled: boolean;
  priority: boolean;
  notes: string | null;
  fixed: FixedPrice | null;
  /** One without an end, which holds again after a temporary one. */
  displaced?: FixedPrice | null;
  /** The price from before a temporary one, for as long as the offer stands at that. */
  usual?: { price: Cents; temporary: Cents } | null;
  /** When a person last set the price under Listings. */
  takenOverAt?: number;
  buyCost: Cents | null;
  additionalCosts: Cents | null;
  fees: CostOverrides | null;
  rule: LimitRule | null;
  addedAt: number;
  updatedAt: number;
  /** When its offers were last read on request. */
  readAt: number | null;
  /** The marketplace never answered the last price sent. */
  outcomeUnknown: boolean;
  /** Of a listing that came with a past: its prices when that ended, and since which day. */
  past: (Prices & { day: number }) | null;
}

const idOf = ({ id }: Workspace, channel: RepricerChannel, sku: string) =>
  uuidOf(`repriced ${id} ${channel} ${sku}`);

export const newSettings = (
  workspace: Workspace,
  channel: RepricerChannel,
  sku: string,
  at: number,
): Settings => ({
  id: idOf(workspace, channel, sku),
  channel,
  sku,
  strategyId: defaultStrategy(workspace, channel)?.id ?? null,
  enabled: false,
  priority: false,
  notes: null,
  fixed: null,
  buyCost: null,
  additionalCosts: null,
  fees: null,
  rule: null,
  addedAt: at,
  updatedAt: at,
  readAt: null,
  outcomeUnknown: false,
  past: null,
});

/** The European workspace has stored listings, and none of them in the repricer yet. */
export const usesRepricer = ({ sample }: Workspace) => sample === "live" || sample === "demo";

const NOTES = [
  "Seasonal: review in spring",
  "Supplier raises prices soon",
  "Brand watches MAP closely",
  "Last lot, don't restock",
];

const TWICE_MIN: LimitRule = {
  min_kind: "roi",
  min_value: "15",
  max_kind: "multiple_of_min",
  max_value: "2",
  reduced_kind: "breakeven",
};

function seeded(
  workspace: Workspace,
  { sku, offer, story, lots }: ListedSku,
  dice: Random,
  since: number,
): Settings {
  const rule = offer.min === null && lots.length > 0 && dice.chance(0.8) ? { ...TWICE_MIN } : null;
  const enabled = (offer.min !== null || rule !== null) && dice.chance(0.9);
  const usual = dice.chance(0.1) ? "optimiser" : dice.pick(["win", "win", "win", "match", "fba"]);
  return {
    ...newSettings(workspace, "amazon", sku, Math.max(since, offer.listed * DAY)),
    strategyId: dice.chance(0.02)
      ? null
      : templateId(workspace, story === "overbought" ? "liquidation" : usual),
    enabled,
    priority: enabled && dice.chance(0.025),
    notes: dice.chance(0.06) ? dice.pick(NOTES) : null,
    fixed: dice.chance(0.015) ? { price: offer.price, until: null } : null,
    outcomeUnknown: enabled && dice.chance(0.005),
    rule,
    past: enabled
      ? { price: offer.price, min: offer.min, max: offer.max, map: offer.map, day: offer.changed }
      : null,
  };
}

/** By id. */
export const allSettings = stateOf("repricer.settings", (workspace: Workspace) => {
  if (!usesRepricer(workspace)) return new Map<string, Settings>();
  const dice = random(`repricer ${workspace.id}`);
  const since = workspace.clock.now() - 100 * DAY;
  const all = [
    ...accountOf(workspace)
      .skus.filter(isListed)
      .filter(isSeeded)
      .filter(({ story }) => story !== "no-cost" && story !== "used-up" && dice.chance(0.9))
      .map((sku) => seeded(workspace, sku, dice, since)),
    ...[...walmartItems(workspace).keys()].map((sku) => ({
      ...newSettings(workspace, "walmart", sku, since),
      enabled: dice.chance(0.7),
    })),
  ];
  return new Map(all.map((settings) => [settings.id, settings]));
});

export const amazonSettings = (workspace: Workspace, sku: string) =>
  allSettings(workspace).get(idOf(workspace, "amazon", sku));

/** Once a person has set a price, no earlier one comes back: what is fixed becomes this one, and keeps its times. */
export function takeOver(workspace: Workspace, sku: string, price: Cents): void {
  const settings = amazonSettings(workspace, sku);
  if (!settings) return;
  settings.usual = null;
  settings.takenOverAt = workspace.clock.now();
  for (const fixed of [settings.fixed, settings.displaced]) if (fixed) fixed.price = price;
}

/** A new offer of a SKU begins without the prices that were fixed for the one before. Repricing stays on or off. */
export function beginAnew(workspace: Workspace, sku: string): void {
  const settings = amazonSettings(workspace, sku);
  if (settings) Object.assign(settings, { fixed: null, displaced: null, usual: null, outcomeUnknown: false });
}
