import type { CostOverrides, LimitRule } from "#core/api/records/repricer.ts";
import type { RepricerChannel } from "#core/api/records/repricer-strategies.ts";
import { DAY } from "#service/kernel/clock.ts";
import { createRandom, createUuid, type Random } from "#service/kernel/random.ts";
import { defineState } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getAccount } from "#service/shop/account.ts";
import type { Cents } from "#service/shop/money.ts";
import { isSeeded } from "#service/shop/seed.ts";
import { isListed, type ListedSku, type Prices } from "#service/shop/sku.ts";
import { findDefaultStrategy, getTemplateId } from "./strategies.ts";
import { getWalmartItems } from "./walmart.ts";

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
  lastSeededPrices: (Prices & { day: number }) | null;
}

const createSettingsId = ({ id }: Workspace, channel: RepricerChannel, sku: string) =>
  createUuid(`repriced ${id} ${channel} ${sku}`);

export const createSettings = (
  workspace: Workspace,
  channel: RepricerChannel,
  sku: string,
  createdAt: number,
): Settings => ({
  id: createSettingsId(workspace, channel, sku),
  channel,
  sku,
  strategyId: findDefaultStrategy(workspace, channel)?.id ?? null,
  enabled: false,
  priority: false,
  notes: null,
  fixed: null,
  buyCost: null,
  additionalCosts: null,
  fees: null,
  rule: null,
  addedAt: createdAt,
  updatedAt: createdAt,
  readAt: null,
  outcomeUnknown: false,
  lastSeededPrices: null,
});

/**
 * Whether the workspace starts with listings in the repricer. The European workspace has listings, but none of them are
 * in the repricer yet.
 */
export const hasSeededListings = ({ sample }: Workspace) => sample === "live" || sample === "demo";

const SAMPLE_NOTES = [
  "Seasonal: review in spring",
  "Supplier raises prices soon",
  "Brand watches MAP closely",
  "Last lot, don't restock",
];

const TWICE_MIN_RULE: LimitRule = {
  min_kind: "roi",
  min_value: "15",
  max_kind: "multiple_of_min",
  max_value: "2",
  reduced_kind: "breakeven",
};

function createSeededSettings(
  workspace: Workspace,
  { name, offer, story, lots }: ListedSku,
  rng: Random,
  earliestTime: number,
): Settings {
  const rule = offer.min === null && lots.length > 0 && rng.chance(0.8) ? { ...TWICE_MIN_RULE } : null;
  const enabled = (offer.min !== null || rule !== null) && rng.chance(0.9);
  const strategyKey = rng.chance(0.1) ? "optimiser" : rng.pick(["win", "win", "win", "match", "fba"]);
  return {
    ...createSettings(workspace, "amazon", name, Math.max(earliestTime, offer.listed * DAY)),
    strategyId: rng.chance(0.02)
      ? null
      : getTemplateId(workspace, story === "overbought" ? "liquidation" : strategyKey),
    enabled,
    priority: enabled && rng.chance(0.025),
    notes: rng.chance(0.06) ? rng.pick(SAMPLE_NOTES) : null,
    fixed: rng.chance(0.015) ? { price: offer.price, until: null } : null,
    outcomeUnknown: enabled && rng.chance(0.005),
    rule,
    lastSeededPrices: enabled
      ? { price: offer.price, min: offer.min, max: offer.max, map: offer.map, day: offer.changed }
      : null,
  };
}

/** The settings of all listings, by id. */
export const getAllSettings = defineState("repricer.settings", (workspace: Workspace) => {
  if (!hasSeededListings(workspace)) return new Map<string, Settings>();
  const rng = createRandom(`repricer ${workspace.id}`);
  const earliestTime = workspace.clock.now() - 100 * DAY;
  const settingsList = [
    ...getAccount(workspace)
      .skus.filter(isListed)
      .filter(isSeeded)
      .filter(({ story }) => story !== "no-cost" && story !== "used-up" && rng.chance(0.9))
      .map((sku) => createSeededSettings(workspace, sku, rng, earliestTime)),
    ...[...getWalmartItems(workspace).keys()].map((sku) => ({
      ...createSettings(workspace, "walmart", sku, earliestTime),
      enabled: rng.chance(0.7),
    })),
  ];
  return new Map(settingsList.map((settings) => [settings.id, settings]));
});

export const findAmazonSettings = (workspace: Workspace, sku: string) =>
  getAllSettings(workspace).get(createSettingsId(workspace, "amazon", sku));

/**
 * Records that someone set a price on the Listings page. Fixed prices change to the new price, so no earlier price
 * returns. A temporary price still ends at the same time.
 */
export function recordManualPrice(workspace: Workspace, sku: string, price: Cents): void {
  const settings = findAmazonSettings(workspace, sku);
  if (!settings) return;
  settings.usual = null;
  settings.takenOverAt = workspace.clock.now();
  for (const fixed of [settings.fixed, settings.displaced]) if (fixed) fixed.price = price;
}

/** Clears the fixed prices of the SKU's previous offer. Doesn't change whether repricing is on. */
export function resetForNewOffer(workspace: Workspace, sku: string): void {
  const settings = findAmazonSettings(workspace, sku);
  if (settings) Object.assign(settings, { fixed: null, displaced: null, usual: null, outcomeUnknown: false });
}
