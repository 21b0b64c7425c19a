export interface World {
  seed: string;
}
export const createWorld = (seed: string): World => ({ seed });
