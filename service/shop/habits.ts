import { createRandom } from "#service/kernel/random.ts";
import type { Day } from "./days.ts";

/** `leadDays` is how long a supplier's goods take to reach Amazon's warehouses. */
export const SUPPLIERS = [
  { name: "Alder Wholesale", leadDays: 12 },
  { name: "Brightwater Distribution", leadDays: 18 },
  { name: "Cedar Point Supply", leadDays: 10 },
  { name: "Dunmore Trading Co.", leadDays: 21 },
  { name: "Eastgate Closeouts", leadDays: 9 },
  { name: "Foxhall Brands", leadDays: 16 },
  { name: "Greenline Imports", leadDays: 25 },
] as const;

/** How buyers and the simulated seller treat one SKU. */
export interface Habit {
  /** The seed for the SKU's daily figures. */
  seed: number;
  /** The number of orders on an ordinary day, at the market price. */
  rate: number;
  /** The number of orders per day this week, at the SKU's own price. */
  demand: number;
  /** The index of the supplier, and also the weekday on which the SKU is repriced and reordered. */
  weekday: number;
  /** The SKU's price as a fraction of the market price. Null once someone sets the price by hand. */
  markup: number | null;
  /** The ROI that the seller aims for when buying the SKU, as a share. */
  roi: number;
  /** The SKU is reordered when there is stock left for this many days. Each order lasts for `coverDays`. */
  reorderDays: number;
  coverDays: number;
  /** The last day on which the seller reorders the SKU, and the last day on which they record its buy cost. */
  buysUntil: Day;
  recordsUntil: Day;
  refundShare: number;
  isAdvertised: boolean;
}

/**
 * By default, the simulated seller neither prices nor buys a SKU. The sample data changes this for the seller's own
 * SKUs.
 */
export function createHabit(seed: string): Habit {
  const rng = createRandom(`${seed} habit`);
  return {
    seed: rng.int(0, 2 ** 30),
    // Only a few SKUs sell well.
    rate: 0.04 + 0.15 * rng.next() ** 3 + 2.4 * rng.next() ** 24,
    demand: 0,
    weekday: rng.int(0, 6),
    markup: null,
    roi: rng.between(0.3, 1.05),
    reorderDays: rng.int(35, 75),
    coverDays: rng.int(45, 100),
    buysUntil: 0,
    recordsUntil: 0,
    refundShare: 0.01 + 0.08 * rng.next() ** 3,
    isAdvertised: rng.chance(0.15),
  };
}
