/**
 * Records which products a workspace has looked up on Amazon, and when. It doesn't store what Amazon showed, because
 * the sample data can be calculated for any time. That way, every area shows the same figures.
 */
import { pastChecks } from "#service/areas/eligibility/past.ts";
import { keptSince } from "#service/areas/settings/retention.ts";
import { hasAmazon } from "#service/kernel/access.ts";
import { DAY, HOUR } from "#service/kernel/clock.ts";
import { random } from "#service/kernel/random.ts";
import { derivedOf, stateOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { EXAMPLE } from "#service/world/products.ts";
import type { Product } from "#service/world/world.ts";

export type ObservationSource = "analysis" | "competition" | "brand_research";

export interface Observation {
  asin: string;
  at: number;
  source: ObservationSource;
}

const SEEDS = {
  small: { brands: 4, ofBrand: 8, singles: 24 },
  large: { brands: 30, ofBrand: 40, singles: 700 },
};
const SEEDED_SPAN = 70 * DAY;

const added = stateOf("research.observations", (workspace: Workspace) => ({
  /** When the generated history ends. */
  origin: workspace.clock.now(),
  hasPast: workspace.sample !== null && hasAmazon(workspace),
  byAsin: new Map<string, Observation[]>(),
}));

/**
 * Generates past observations: a few brands that were researched repeatedly, and single products. The example product
 * has none, because tests need a product without any.
 */
const seeded = derivedOf((workspace: Workspace) => {
  const { origin, hasPast } = added(workspace);
  if (!hasPast) return new Map<string, Observation[]>();
  const { world } = workspace;
  const size = SEEDS[world.size];
  const dice = random(`observations ${workspace.id}`);
  const moments = (most: number) =>
    Array.from({ length: dice.int(1, most) }, () =>
      Math.round(origin - HOUR - dice.next() ** 1.6 * SEEDED_SPAN),
    );
  const past: Observation[] = [];
  const see = ({ asin, listedAt }: Product, source: ObservationSource, times: number[]) => {
    if (asin !== EXAMPLE.asin)
      past.push(...times.filter((at) => at > listedAt).map((at) => ({ asin, at, source })));
  };

  const brands = Map.groupBy(world.firstProducts, ({ brand }) => brand);
  for (const products of dice.sample([...brands.values()], size.brands)) {
    const times = moments(5);
    for (const product of products.slice(0, size.ofBrand)) see(product, "brand_research", times);
  }
  for (const product of dice.sample(world.firstProducts, size.singles)) {
    // Each analysis also checks eligibility, so a product without past checks can't have been analyzed.
    const isAnalysed = pastChecks(workspace, product.asin).length > 0;
    if (isAnalysed) see(product, "analysis", moments(4));
    if (!isAnalysed || dice.chance(0.2)) see(product, "competition", moments(6));
  }
  return Map.groupBy(past, ({ asin }) => asin);
});

export const seededAnalysisTimes = (workspace: Workspace, asin: string): number[] =>
  (seeded(workspace).get(asin) ?? []).flatMap(({ source, at }) => (source === "analysis" ? at : []));

export function observationsOf(workspace: Workspace) {
  const { world } = workspace;
  const since = keptSince(workspace);

  /** Returns the observations of a product, oldest first. */
  const of = (asin: string, source?: ObservationSource): Observation[] =>
    [...(seeded(workspace).get(asin) ?? []), ...(added(workspace).byAsin.get(asin) ?? [])]
      .filter((it) => it.at >= since && (source === undefined || it.source === source))
      .sort((a, b) => a.at - b.at);

  return {
    of,
    latest: (asin: string, source?: ObservationSource) => of(asin, source).at(-1),

    /** Returns all observed products, or only those with an observation of this kind. */
    products: (source?: ObservationSource): Product[] =>
      [...new Set([...seeded(workspace).keys(), ...added(workspace).byAsin.keys()])].flatMap((asin) =>
        of(asin, source).length > 0 ? (world.product(asin) ?? []) : [],
      ),

    /** Returns what Amazon showed at the time of an observation. */
    seen({ asin, at }: Observation) {
      const product = world.product(asin)!;
      return { product, at, market: world.market(product, at), offers: world.offers(product, at) };
    },

    add({ asin }: Product, source: ObservationSource, at = workspace.clock.now()): Observation {
      const { byAsin } = added(workspace);
      const observation = { asin, at, source };
      byAsin.set(asin, [...(byAsin.get(asin) ?? []), observation]);
      return observation;
    },
  };
}
