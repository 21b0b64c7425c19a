import { random } from "#service/kernel/random.ts";
import type { Day } from "./days.ts";

/** The days a supplier's goods take to Amazon's shelves. */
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
  /** What its days are drawn from. */
  chance: number;
  /** Orders on an ordinary day, at the market's price. */
  rate: number;
  /** Orders a day this week, at its own price. */
  demand: number;
  /** Its supplier's place in `SUPPLIERS`, and the weekday on which it is repriced and reordered. */
  weekday: number;
  /** Its price as a share of the market's; null once that is for people to set. */
  markup: number | null;
  /** The ROI it is bought for, as a share. */
  roi: number;
  /** It is reordered when this many days of stock are left, for `coverDays` more. */
  reorderDays: number;
  coverDays: number;
  /** The last day on which it is reordered, and the last on which that is written down. */
  buysUntil: Day;
  recordsUntil: Day;
  refundShare: number;
  isAdvertised: boolean;
}

/** The simulated seller neither prices nor buys for it: that is left to people until the seed says otherwise. */
export function habitOf(seed: string): Habit {
  const dice = random(`${seed} habit`);
  return {
    chance: dice.int(0, 2 ** 30),
    // Few sell well.
    rate: 0.04 + 0.15 * dice.next() ** 3 + 2.4 * dice.next() ** 24,
    demand: 0,
    weekday: dice.int(0, 6),
    markup: null,
    roi: dice.between(0.3, 1.05),
    reorderDays: dice.int(35, 75),
    coverDays: dice.int(45, 100),
    buysUntil: 0,
    recordsUntil: 0,
    refundShare: 0.01 + 0.08 * dice.next() ** 3,
    isAdvertised: dice.chance(0.15),
  };
}
