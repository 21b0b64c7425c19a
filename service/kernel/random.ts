/** Pseudorandom numbers. The same seed always gives the same sequence. */
export interface Random {
  /** At least 0 and less than 1. */
  next(): number;
  between(min: number, max: number): number;
  int(min: number, max: number): number;
  chance(probability: number): boolean;
  pick<T>(from: readonly T[]): T;
  sample<T>(from: readonly T[], count: number): T[];
  text(length: number, alphabet: string): string;
  uuid(): string;
}

/** A 32-bit hash of a string (FNV-1a with a final mix). */
export function hash(text: string): number {
  let h = 0x811c9dc5;
  for (let i = 0; i < text.length; i++) h = Math.imul(h ^ text.charCodeAt(i), 0x01000193);
  return mix(h);
}

/** Scrambles the bits of a 32-bit number. */
export function mix(value: number): number {
  let h = value;
  h = Math.imul(h ^ (h >>> 16), 0x85ebca6b);
  h = Math.imul(h ^ (h >>> 13), 0xc2b2ae35);
  return (h ^ (h >>> 16)) >>> 0;
}

export function createRandom(seed: string): Random {
  let state = hash(seed);
  const next = () => {
    state = (state + 0x9e3779b9) >>> 0;
    return mix(state) / 2 ** 32;
  };
  const int = (min: number, max: number) => min + Math.floor(next() * (max - min + 1));
  const pick = <T>(from: readonly T[]) => from[int(0, from.length - 1)] as T;
  const text = (length: number, alphabet: string) => {
    let result = "";
    while (result.length < length) result += alphabet[int(0, alphabet.length - 1)];
    return result;
  };
  return {
    next,
    int,
    pick,
    text,
    between: (min, max) => min + next() * (max - min),
    chance: (probability) => next() < probability,
    sample(from, count) {
      const rest = [...from];
      return Array.from(
        { length: Math.min(count, rest.length) },
        () => rest.splice(int(0, rest.length - 1), 1)[0]!,
      );
    },
    uuid() {
      const hex = text(32, "0123456789abcdef");
      return `${hex.slice(0, 8)}-${hex.slice(8, 12)}-4${hex.slice(13, 16)}-a${hex.slice(17, 20)}-${hex.slice(20)}`;
    },
  };
}

/** Always returns the same UUID for a name. */
export const createUuid = (name: string) => createRandom(name).uuid();
