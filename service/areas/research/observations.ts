/**
 * Records which products a workspace has looked up on Amazon, and when. It doesn't store what Amazon showed, because
 * the sample data can be calculated for any time. That way, every area shows the same figures.
 */
import { getPastChecks } from "#service/areas/eligibility/past.ts";
import { getRetentionStart } from "#service/areas/settings/retention.ts";
import { hasAmazon } from "#service/kernel/access.ts";
import { DAY, HOUR } from "#service/kernel/clock.ts";
import { createRandom } from "#service/kernel/random.ts";
import { defineCache, defineState } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { EXAMPLE_PRODUCT } from "#service/world/products.ts";
import type { Product } from "#service/world/world.ts";

export type ObservationSource = "analysis" | "competition" | "brand_research";

export interface Observation {
  asin: string;
  at: number;
  source: ObservationSource;
}

const SEED_SIZES = {
  small: { brands: 4, productsPerBrand: 8, singleProducts: 24 },
  large: { brands: 30, productsPerBrand: 40, singleProducts: 700 },
};
const SEEDED_SPAN = 70 * DAY;

const getAddedObservations = defineState("research.observations", (workspace: Workspace) => ({
  /** When the generated history ends. */
  origin: workspace.clock.now(),
  hasPast: workspace.sample !== null && hasAmazon(workspace),
  byAsin: new Map<string, Observation[]>(),
}));

/**
 * Generates past observations: a few brands that were researched repeatedly, and single products. The example product
 * has none, because tests need a product without any.
 */
const getSeededObservations = defineCache((workspace: Workspace) => {
  const { origin, hasPast } = getAddedObservations(workspace);
  if (!hasPast) return new Map<string, Observation[]>();
  const { world } = workspace;
  const size = SEED_SIZES[world.size];
  const rng = createRandom(`observations ${workspace.id}`);
  /** Recent times are more likely. */
  const createTimes = (max: number) =>
    Array.from({ length: rng.int(1, max) }, () =>
      Math.round(origin - HOUR - rng.next() ** 1.6 * SEEDED_SPAN),
    );
  const observations: Observation[] = [];
  const addObservations = ({ asin, listedAt }: Product, source: ObservationSource, times: number[]) => {
    if (asin !== EXAMPLE_PRODUCT.asin)
      observations.push(...times.filter((at) => at > listedAt).map((at) => ({ asin, at, source })));
  };

  const brands = Map.groupBy(world.firstProducts, ({ brand }) => brand);
  for (const products of rng.sample([...brands.values()], size.brands)) {
    const times = createTimes(5);
    for (const product of products.slice(0, size.productsPerBrand))
      addObservations(product, "brand_research", times);
  }
  for (const product of rng.sample(world.firstProducts, size.singleProducts)) {
    // Each analysis also checks eligibility, so a product without past checks can't have been analyzed.
    const isAnalysed = getPastChecks(workspace, product.asin).length > 0;
    if (isAnalysed) addObservations(product, "analysis", createTimes(4));
    if (!isAnalysed || rng.chance(0.2)) addObservations(product, "competition", createTimes(6));
  }
  return Map.groupBy(observations, ({ asin }) => asin);
});

export const getSeededAnalysisTimes = (workspace: Workspace, asin: string): number[] =>
  (getSeededObservations(workspace).get(asin) ?? [])
    .filter(({ source }) => source === "analysis")
    .map(({ at }) => at);

export function getObservations(workspace: Workspace) {
  const { world } = workspace;
  const retentionStart = getRetentionStart(workspace);

  /** Returns the observations of a product, oldest first. */
  const getByAsin = (asin: string, source?: ObservationSource): Observation[] =>
    [
      ...(getSeededObservations(workspace).get(asin) ?? []),
      ...(getAddedObservations(workspace).byAsin.get(asin) ?? []),
    ]
      .filter((it) => it.at >= retentionStart && (source === undefined || it.source === source))
      .sort((a, b) => a.at - b.at);

  return {
    getByAsin,
    getLatest: (asin: string, source?: ObservationSource) => getByAsin(asin, source).at(-1),

    /** Returns all observed products, or only those with an observation of this kind. */
    getProducts: (source?: ObservationSource): Product[] =>
      [
        ...new Set([
          ...getSeededObservations(workspace).keys(),
          ...getAddedObservations(workspace).byAsin.keys(),
        ]),
      ]
        .filter((asin) => getByAsin(asin, source).length > 0)
        .flatMap((asin) => world.findProduct(asin) ?? []),

    /** Returns what Amazon showed at the time of an observation. */
    getSnapshot({ asin, at }: Observation) {
      const product = world.findProduct(asin)!;
      return { product, at, market: world.getMarket(product, at), offers: world.getOffers(product, at) };
    },

    add({ asin }: Product, source: ObservationSource, at = workspace.clock.now()): Observation {
      const { byAsin } = getAddedObservations(workspace);
      const observation = { asin, at, source };
      byAsin.set(asin, [...(byAsin.get(asin) ?? []), observation]);
      return observation;
    },
  };
}
