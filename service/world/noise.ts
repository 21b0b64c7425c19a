import { mix } from "../kernel/random.ts";

/**
 * Returns a random-looking number from 0 to 1. The same seed, channel and `n` always give the same number. `n` is
 * usually a day.
 */
export const seededRandom = (seed: number, channel: number, n: number) =>
  mix(seed ^ mix(Math.imul(channel, 0x9e3779b1) ^ Math.imul(n, 0x85ebca77))) / 2 ** 32;

/** A smooth random curve between -1 and 1 that changes direction about every `period` days. */
export function smoothRandom(seed: number, channel: number, day: number, period: number): number {
  const position = day / period;
  const start = Math.floor(position);
  const t = position - start;
  const ease = t * t * (3 - 2 * t);
  return (
    2 * (seededRandom(seed, channel, start) * (1 - ease) + seededRandom(seed, channel, start + 1) * ease) - 1
  );
}
