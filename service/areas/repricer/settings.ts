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

/** A price that applies instead of the strategy. */
export interface FixedPrice {
  price: Cents;
  /** Null if the price applies until someone resumes automatic pricing. */
  until: number | null;
}

/** A listing's repricer settings. Its price and manual limits are stored with the offer. */
export interface Settings {
  id: string;
  channel: RepricerChannel;
  sku: string;
  strategyId: string | null;
  enabled: boolean;
  priority: boolean;
  notes: string | null;
  fixed: FixedPrice | null;
  /** The open-ended fixed price that a temporary price has replaced. It applies again when the temporary price ends. */
  displaced?: FixedPrice | null;
  /** The price to return to after a temporary price. Only set while the offer has the temporary price. */
  usual?: { price: Cents; temporary: Cents } | null;
  /** When someone last set the price on the Listings page. */
  takenOverAt?: number;
  buyCost: Cents | null;
  additionalCosts: Cents | null;
  fees: CostOverrides | null;
  rule: LimitRule | null;
  addedAt: number;
  updatedAt: number;
  /** When the competing offers were last refetched. Amazon's notifications also update them, but don't count here. */
  readAt: number | null;
  /** Whether Amazon's response to the last price update never arrived. */
  outcomeUnknown: boolean;
  /** For listings with a seeded price history: the last prices in that history, and the day they were set. */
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

/**
 * Whether the workspace starts with listings in the repricer. The European workspace has listings, but none of them are
 * in the repricer yet.
 */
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

/** The settings of all listings, by id. */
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

/**
 * Records that someone set a price on the Listings page. Fixed prices change to the new price, so no earlier price
 * returns. A temporary price still ends at the same time.
 */
export function takeOver(workspace: Workspace, sku: string, price: Cents): void {
  const settings = amazonSettings(workspace, sku);
  if (!settings) return;
  settings.usual = null;
  settings.takenOverAt = workspace.clock.now();
  for (const fixed of [settings.fixed, settings.displaced]) if (fixed) fixed.price = price;
}

/** Clears the fixed prices of the SKU's previous offer. Doesn't change whether repricing is on. */
export function resetForNewOffer(workspace: Workspace, sku: string): void {
  const settings = amazonSettings(workspace, sku);
  if (settings) Object.assign(settings, { fixed: null, displaced: null, usual: null, outcomeUnknown: false });
}
