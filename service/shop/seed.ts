import { createRandom, type Random } from "#service/kernel/random.ts";
import type { Marketplace, Workspace } from "#service/kernel/workspace.ts";
import { getAmazonFees } from "#service/world/fees.ts";
import { getMarketOn, type Market } from "#service/world/market.ts";
import { EXAMPLE_PRODUCT } from "#service/world/products.ts";
import type { Product } from "#service/world/world.ts";
import type { Books } from "./books.ts";
import { FIRST_DAY, parseDay } from "./days.ts";
import { type Habit, SUPPLIERS } from "./habits.ts";
import { getPriceFactor } from "./levels.ts";
import type { ListedSku, Sku, Story } from "./sku.ts";

const CANADA: Marketplace = { id: "A2EUQ1WTGCTBG2", name: "Amazon.ca", country: "CA", currency: "CAD" };
const FRANCE: Marketplace = { id: "A13V1IB3VIYZZH", name: "Amazon.fr", country: "FR", currency: "EUR" };

function getSkuCount({ sample, world }: Workspace): number {
  if (world.size === "small") return 200;
  return sample === "live" ? 3000 : 400;
}

const FAR_FUTURE = 1_000_000;
/** The day by which all sample SKUs are listed. */
const LAST_LISTING_DAY = parseDay("2025-06-01");

/**
 * Whether the simulated seller listed this SKU. Areas only create sample data for such SKUs, and leave people's own
 * offers alone.
 */
export const isSeeded = ({ offer }: Sku) => offer !== null && offer.listed <= LAST_LISTING_DAY;

/**
 * The stories of the first SKUs. Only two of these SKUs have no buy cost. With more, no day would have a known profit.
 */
const FIRST_STORIES: Story[] = ["no-cost", "no-cost", "used-up", "losing", "removed", "abroad", "dormant"];
/** Stories that repeat at regular intervals among the other SKUs. */
const RECURRING_STORIES: [Story, every: number][] = [
  ["runs-out", 17],
  ["overbought", 29],
  ["dormant", 61],
  ["removed", 197],
];

const STORY_SETUPS: Partial<Record<Story, (sku: ListedSku, habit: Habit) => void>> = {
  "no-cost": (_, habit) => Object.assign(habit, { rate: 0.08, recordsUntil: 0 }),
  "used-up": (_, habit) => Object.assign(habit, { rate: 0.08, recordsUntil: FIRST_DAY + 200 }),
  losing({ offer, product }, habit) {
    Object.assign(habit, { rate: 0.25, markup: null });
    Object.assign(offer, {
      price: getAmazonFees(product!, 500).fulfilment - 1,
      min: null,
      max: null,
      map: null,
    });
  },
  dormant: ({ offer }, habit) => Object.assign(habit, { rate: 0, buysUntil: offer.listed + 6 }),
  removed({ offer }, habit) {
    habit.buysUntil = offer.listed + 100;
    offer.removed = Math.max(offer.listed + 130, LAST_LISTING_DAY + 120);
  },
  abroad(sku, habit) {
    sku.marketplace = CANADA;
    Object.assign(habit, { rate: 0, buysUntil: sku.offer.listed + 6 });
  },
  overbought: (_, habit) => Object.assign(habit, { coverDays: 520 }),
  "runs-out": (_, habit) => Object.assign(habit, { rate: habit.rate + 0.2, reorderDays: 0, coverDays: 30 }),
};

/** Creates the SKUs that the business has before its first day. */
export function createSampleSkus(books: Books, workspace: Workspace): void {
  const count = getSkuCount(workspace);
  const rng = createRandom(`${books.seed} SKUs`);
  const products = pickProducts(books, rng, count);
  for (let i = 0; i < count - 1; i++) {
    const story = getStory(i);
    const isFirst = i < FIRST_STORIES.length;
    const { product, monthlySales } = products[i % products.length]!;
    const sku = createListedSku(books, rng, product, story, isFirst);
    const habit = books.habits[sku.index]!;
    habit.rate = Math.min(habit.rate, Math.max(0.04, monthlySales / 30 / 3));
    if (!story && workspace.sample === "europe" && rng.chance(0.15)) sku.marketplace = FRANCE;
    if (story) applyStory(sku, habit, story, workspace);
    if (story !== "losing") convertPrices(sku);
  }
  books.getOrCreateSku("TRADE-SHOW-SAMPLES", "unlisted").lots.push({
    id: "lot-samples",
    day: LAST_LISTING_DAY,
    units: 24,
    landed: 640,
    extra: 0,
    supplier: SUPPLIERS[0].name,
  });
}

function getStory(skuIndex: number): Story | null {
  const firstStory = FIRST_STORIES[skuIndex];
  if (firstStory) return firstStory;
  const recurringStory = RECURRING_STORIES.find(([, every]) => skuIndex % every === 0);
  return recurringStory ? recurringStory[0] : null;
}

function applyStory(sku: ListedSku, habit: Habit, story: Story, { world }: Workspace): void {
  STORY_SETUPS[story]?.(sku, habit);
  if (world.size !== "large") return;
  // Each sale without a buy cost leaves a whole day without a known profit. About one a month is enough to show this.
  if (story === "no-cost") habit.rate /= 12;
  if (story === "used-up") habit.rate /= 4;
}

function convertPrices(sku: ListedSku): void {
  for (const name of ["price", "min", "max", "map"] as const) {
    const cents = sku.offer[name];
    if (cents !== null) sku.offer[name] = Math.round((cents * getPriceFactor(sku)) / 10) * 10 - 1;
  }
}

/**
 * Sample products sell at most this many units a month per seller. The sample SKUs sell slowly, which would look wrong
 * for a bestseller.
 */
const MAX_SALES_PER_SELLER = 20;

/** Picks products worth selling, but at most half of all products, so that some are left to discover. */
function pickProducts({ world }: Books, rng: Random, count: number) {
  const maxCount = Math.min(count, world.firstProducts.length / 2);
  const profitable = rng
    .sample(world.firstProducts, Math.min(world.firstProducts.length, count * 2))
    .filter((product) => {
      const price = Math.round(product.basePrice * 100);
      const { referral, fulfilment } = getAmazonFees(product, price);
      const isOld = product.listedAt <= Date.UTC(2024, 0, 1);
      return product.asin !== EXAMPLE_PRODUCT.asin && isOld && referral + fulfilment <= 0.7 * price;
    })
    .map((product) => ({ product, ...getMarketOn(product, LAST_LISTING_DAY) }));
  const hasModerateSales = ({ monthlySales, offerCount }: Market) =>
    monthlySales / (offerCount + 1) <= MAX_SALES_PER_SELLER;
  // Replace products that sell too well, as long as there are others.
  const others = profitable.slice(maxCount).filter(hasModerateSales);
  return profitable.slice(0, maxCount).map((it) => (hasModerateSales(it) ? it : (others.pop() ?? it)));
}

function createListedSku(books: Books, rng: Random, product: Product, story: Story | null, isFirst: boolean) {
  // The SKU in another country has no sales and no storage fees, so that all amounts have the same currency.
  const channel = story === "abroad" || (!story && rng.chance(0.12)) ? "FBM" : "FBA";
  const prefix = product.brand.replace(/[^a-z]/gi, "").slice(0, 4);
  const name = `${prefix}-${product.asin.slice(-4)}-${1001 + books.skus.length}`.toUpperCase();
  const sku = books.getOrCreateSku(channel === "FBM" ? `${name}-M` : name, story);
  books.setAsin(sku, product.asin);
  books.setChannel(sku, channel);
  const usedCondition = !story && rng.chance(0.03) && rng.pick(["used_like_new", "used_very_good"]);
  if (usedCondition && product.isResold) sku.condition = usedCondition;

  Object.assign(books.habits[sku.index]!, {
    markup: rng.between(0.96, 1.04),
    buysUntil: FAR_FUTURE,
    recordsUntil: FAR_FUTURE,
  });
  const listed = isFirst || rng.chance(0.6) ? FIRST_DAY : rng.int(FIRST_DAY, LAST_LISTING_DAY);
  const scalePrice = (factor: number) => Math.round(product.basePrice * factor * 10) * 10 - 1;
  const hasLimits = rng.chance(0.7);
  return Object.assign(sku, {
    offer: {
      price: scalePrice(1),
      min: hasLimits ? scalePrice(0.8) : null,
      max: hasLimits ? scalePrice(1.4) : null,
      map: rng.chance(0.04) ? scalePrice(0.9) : null,
      firstListed: listed,
      listed,
      changed: listed,
      removed: null,
    },
  });
}
