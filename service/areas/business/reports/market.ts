/** Reports on products that the workspace has researched. They only use stored observations, without asking Amazon. */
import { getObservations } from "#service/areas/research/observations.ts";
import {
  calculateBrandFigures,
  calculateGroupFigures,
  getObservedProducts,
  type ObservedProduct as Observation,
  toProductRow,
} from "#service/areas/research/observed-groups.ts";
import { DAY, toIsoString } from "#service/kernel/clock.ts";
import { sortBy } from "#service/kernel/lists.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import type { Product } from "#service/world/world.ts";
import { capitalize, formatCount } from "#shared/format.ts";
import {
  type Column,
  createMetricsSection,
  createNotesSection,
  createTableSection,
  type MetricRow,
  type ReportBody,
} from "./sections.ts";

/**
 * Shared by the tables and the summary. Longer tables spread these options and add a row limit and
 * a description of their order.
 */
const SECTION_OPTIONS = {
  source: "Your workspace's observations",
  empty_message: "Nothing observed yet. Products appear here once you have researched them.",
};
const COVERAGE_NOTE =
  "Only products your workspace has researched are included, each as it was last observed.";
const SCORE_NOTE =
  "Opportunity scores range from 0 to 10. They don't include profitability, because it depends on your buy cost.";
/**
 * Sets both the cutoff of the price history and the number of days in its note, so the two can't
 * drift apart.
 */
const HISTORY_DAYS = 180;

/**
 * ASINs that the world doesn't know are dropped here, so the result can be shorter than the list
 * passed in. `defineAsinReport` finds the missing ones by comparing the two.
 */
const getLatestObservations = (workspace: Workspace, asins: readonly string[]) =>
  getObservedProducts(
    workspace,
    asins.map((asin) => workspace.world.findProduct(asin)).filter((product) => product != null),
  );

/**
 * The condition sees the product itself, before its observation is loaded, so it can't filter by
 * price, offers or rank.
 */
const findObservations = (workspace: Workspace, matches: (product: Product) => boolean) =>
  getObservedProducts(workspace, getObservations(workspace).getProducts().filter(matches));

/**
 * Scores are calculated for groups, so a single product is passed as a group of one.
 */
const getScore = (group: readonly Observation[]) => calculateGroupFigures(group).score.score;

/**
 * The type asks only for `product`, so the column also fits the rows of the offers table, which
 * aren't complete observations.
 */
const ASIN_COLUMN: Column<Pick<Observation, "product">> = ["ASIN", "text", ({ product }) => product.asin];
const TITLE_COLUMN: Column<Pick<Observation, "product">> = [
  "Product",
  "text",
  ({ product }) => product.title,
];
/**
 * Missing offers give null, while an empty list gives 0. This keeps "unknown" apart from "no
 * offers".
 */
const OFFER_COLUMNS: Column<Pick<Observation, "price" | "offers" | "rank">>[] = [
  ["Featured Offer", "usd", ({ price }) => price, "None"],
  ["Offers", "count", ({ offers }) => offers?.length ?? null],
  ["Sales rank", "count", ({ rank }) => rank, "No rank"],
];
const AMAZON_COLUMN: Column<Observation> = [
  "Amazon sells it",
  "bool",
  (observation) => toProductRow(observation).amazon_present,
];
const SCORE_COLUMN: Column<Observation> = ["Opportunity", "number", (observation) => getScore([observation])];
const OBSERVED_AT_COLUMN: Column<Pick<Observation, "at">> = [
  "Observed",
  "datetime",
  ({ at }) => toIsoString(at),
];

/**
 * These take a whole group, which can be the products of a category or the past observations of
 * one product. In the price history, the average is therefore taken over observations.
 * `createSummary` reuses them as rows.
 */
const PRICE_COLUMNS: Column<readonly Observation[]>[] = [
  ["Lowest price", "usd", (group) => calculateGroupFigures(group).figures.min_price],
  ["Average price", "usd", (group) => calculateGroupFigures(group).figures.avg_price],
  ["Highest price", "usd", (group) => calculateGroupFigures(group).figures.max_price],
];

/**
 * The caller chooses how the figures are calculated: the brand report passes
 * `calculateBrandFigures`, the category report `calculateGroupFigures`. Both must return the same
 * shape, because the rows are the same.
 */
function createSummary(products: readonly Observation[], getFigures: typeof calculateGroupFigures) {
  const { figures, score } = getFigures(products);
  return createMetricsSection(
    "Summary",
    [
      ["Products observed", "count", products.length],
      ["Opportunity score", "number", score.score],
      ["Average number of offers", "number", figures.avg_offers],
      ["Products Amazon sells itself", "pct", figures.amazon_pct],
      ["Median sales rank", "count", figures.median_bsr],
      ...PRICE_COLUMNS.map(([label, type, getCell]): MetricRow => [label, type, getCell(products)]),
    ],
    SECTION_OPTIONS,
  );
}

/**
 * Groups made by `Map.groupBy` have at least one item, which is why the columns can read `first!`.
 */
const sortBySize = <Key, Item>(groups: Map<Key, Item[]>) =>
  sortBy([...groups.values()], (group) => group.length, "desc");

export function createBrandReport(workspace: Workspace, brand: string): ReportBody {
  // The brand must match exactly, including upper and lower case, unlike the names in the category
  // report.
  const products = findObservations(workspace, (product) => product.brand === brand);
  // Products without offer data add nothing here. The sellers table groups these offers by the
  // seller object, not by its ID, so offers count together only if they share the same object.
  const offers = products.flatMap(({ offers }) => offers ?? []);
  return {
    title: `Brand research: ${brand}`,
    subtitle: `${formatCount(products.length, "product")} observed`,
    sections: [
      createSummary(products, calculateBrandFigures),
      createTableSection(
        "Products",
        sortBy(products, (it) => getScore([it]), "desc"),
        [ASIN_COLUMN, TITLE_COLUMN, ...OFFER_COLUMNS, AMAZON_COLUMN, SCORE_COLUMN, OBSERVED_AT_COLUMN],
        SECTION_OPTIONS,
      ),
      createTableSection(
        "Observed sellers",
        sortBySize(Map.groupBy(offers, ({ seller }) => seller)),
        [
          ["Seller", "text", ([first]) => first!.seller.name],
          ["Seller ID", "text", ([first]) => first!.seller.id],
          ["Offers", "count", (sellerOffers) => sellerOffers.length],
          ["Featured Offers", "count", (sellerOffers) => sellerOffers.filter(({ buyBox }) => buyBox).length],
        ],
        { ...SECTION_OPTIONS, maxRows: 100, ordering: "most offers first" },
      ),
      createNotesSection(COVERAGE_NOTE, SCORE_NOTE),
    ],
  };
}

export function createCategoryReport(
  workspace: Workspace,
  category?: string,
  subcategory?: string,
): ReportBody {
  // A missing or empty filter matches every name. Otherwise case is ignored, so "toys" finds
  // "Toys".
  const matchesName = (name: string, expectedName?: string) =>
    !expectedName || name.toLowerCase() === expectedName.toLowerCase();
  // Both conditions must hold. With only a subcategory given, products from any category can
  // match, and with neither, the report covers everything observed.
  const products = findObservations(
    workspace,
    (it) => matchesName(it.category.name, category) && matchesName(it.subcategory, subcategory),
  );
  // `getName` provides both the key of the groups and the text of the first column, so the first
  // product can stand for its whole group. Five products, three of one brand and two of another,
  // give two rows with the larger brand first.
  const createGroupSection = (title: string, heading: string, getName: (product: Product) => string) =>
    createTableSection<Observation[]>(
      title,
      sortBySize(Map.groupBy(products, ({ product }) => getName(product))),
      [
        [heading, "text", ([first]) => getName(first!.product)],
        ["Products", "count", (group) => group.length],
        ...PRICE_COLUMNS,
        ["Average offers", "number", (group) => calculateGroupFigures(group).figures.avg_offers],
      ],
      { ...SECTION_OPTIONS, maxRows: 100, ordering: "most products first" },
    );
  // The title repeats the filters as they were typed: "toys" and "puzzles" give "Category
  // analysis: toys › puzzles".
  return {
    title: `Category analysis: ${[category, subcategory].filter(Boolean).join(" › ") || "All categories"}`,
    subtitle: `${formatCount(products.length, "product")} observed`,
    sections: [
      createSummary(products, calculateGroupFigures),
      createGroupSection("Subcategories", "Subcategory", (product) => product.subcategory),
      createGroupSection("Brands", "Brand", (product) => product.brand),
      createNotesSection(COVERAGE_NOTE, SCORE_NOTE),
    ],
  };
}

/** Creates a report on chosen ASINs. The report also lists those without any data. */
const defineAsinReport =
  (
    title: string,
    createSections: (products: Observation[], workspace: Workspace) => ReportBody["sections"],
    note: string,
  ) =>
  (workspace: Workspace, asins: readonly string[]): ReportBody => {
    const products = getLatestObservations(workspace, asins);
    // Covers both ASINs that the world doesn't know and known products without an observation. If
    // 3 of 5 ASINs were observed, the subtitle says so and the note names the other two.
    const missingAsins = asins.filter((asin) => !products.some(({ product }) => product.asin === asin));
    return {
      title,
      subtitle: `${products.length} of ${formatCount(asins.length, "ASIN")} observed`,
      sections: [
        ...createSections(products, workspace),
        createNotesSection(
          missingAsins.length > 0 &&
            `Not observed yet: ${missingAsins.join(", ")}. Open a product in Product Research to observe it.`,
          note,
        ),
      ],
    };
  };

/**
 * The first table has a row per product, the second a row per offer. A product without offer data
 * is therefore missing from the second but stays in the first.
 */
export const createCompetitionReport = defineAsinReport(
  "Competition",
  (products) => [
    createTableSection(
      "Products",
      products,
      [
        ASIN_COLUMN,
        TITLE_COLUMN,
        ...OFFER_COLUMNS,
        ["FBA offers", "count", (it) => toProductRow(it).fba_offers],
        AMAZON_COLUMN,
        SCORE_COLUMN,
        OBSERVED_AT_COLUMN,
      ],
      SECTION_OPTIONS,
    ),
    createTableSection(
      "Offers",
      products.flatMap(({ product, offers }) => (offers ?? []).map((offer) => ({ product, ...offer }))),
      [
        ASIN_COLUMN,
        ["Seller", "text", ({ seller }) => seller.name ?? seller.id],
        ["Fulfillment", "text", ({ fulfillment }) => (fulfillment === "AMZ" ? "Amazon" : fulfillment)],
        ["Price", "usd", ({ price }) => price],
        ["Featured Offer", "bool", ({ buyBox }) => buyBox],
      ],
      SECTION_OPTIONS,
    ),
  ],
  SCORE_NOTE,
);

/** Returns the product's observations since the given time, oldest first. */
function getHistory(workspace: Workspace, latestObservation: Observation, since: number): Observation[] {
  const observations = getObservations(workspace);
  // An observation made exactly at the cutoff is included. Nothing is sorted here, so the order is
  // the one `getByAsin` returns, and the "Covering" column depends on it being oldest first.
  const recentObservations = observations
    .getByAsin(latestObservation.product.asin)
    .filter(({ at }) => at >= since);
  return recentObservations.map((observation) => {
    // The snapshot provides the market and the offers as they were at the time of that
    // observation.
    const { at, market, offers } = observations.getSnapshot(observation);
    // Starts from the latest observation, so that details such as the title are the same in each
    // row, and replaces the time and the sales rank with the past ones.
    const pastObservation = { ...latestObservation, at, rank: market.rank };
    // If Amazon doesn't return a product's offers now, leave them out of past observations too.
    return latestObservation.offers ? { ...pastObservation, price: market.price, offers } : pastObservation;
  });
}

export const createPriceHistoryReport = defineAsinReport(
  "Historical price analysis",
  (products, workspace) => {
    // The cutoff is in milliseconds, like the observation times, so the number of days is
    // multiplied by `DAY`.
    const since = workspace.clock.now() - HISTORY_DAYS * DAY;
    // Products last looked up before the cutoff have no history and drop out of both tables,
    // although the subtitle still counts them as observed. Removing the empty lists also lets the
    // columns read the first and last entry without a check.
    const histories = products
      .map((product) => getHistory(workspace, product, since))
      .filter((history) => history.length > 0);
    // "Covering" is the rounded time between the first and the last observation: 36 days and 5
    // hours give 36, and a single observation gives 0. The second table lists the same
    // observations one by one, product after product.
    return [
      createTableSection(
        "Price range",
        histories,
        [
          ["ASIN", "text", ([first]) => first!.product.asin],
          ["Product", "text", ([first]) => first!.product.title],
          ["Observations", "count", (history) => history.length],
          ["Covering", "days", (history) => Math.round((history.at(-1)!.at - history[0]!.at) / DAY)],
          ...PRICE_COLUMNS,
        ],
        SECTION_OPTIONS,
      ),
      createTableSection(
        "Observations",
        histories.flat(),
        [ASIN_COLUMN, OBSERVED_AT_COLUMN, ...OFFER_COLUMNS],
        SECTION_OPTIONS,
      ),
    ];
  },
  `Shows only the times your workspace looked up a product in the last ${HISTORY_DAYS} days. Prices in between are unknown.`,
);

/**
 * Puts the products in the order that `getObservedProducts` returns, without ranking them by
 * score. A missing eligibility is passed on as it is, because `capitalize` needs a text.
 */
export const createComparisonReport = defineAsinReport(
  "Product comparison",
  (products) => [
    createTableSection(
      "Side by side",
      products,
      [
        ASIN_COLUMN,
        TITLE_COLUMN,
        ["Brand", "text", ({ product }) => product.brand],
        ["Category", "text", ({ product }) => product.category.name],
        ...OFFER_COLUMNS,
        AMAZON_COLUMN,
        ["Weight (lb)", "number", ({ product }) => product.weight],
        ["Eligibility", "text", ({ eligibility }) => eligibility && capitalize(eligibility)],
        SCORE_COLUMN,
        OBSERVED_AT_COLUMN,
      ],
      SECTION_OPTIONS,
    ),
  ],
  SCORE_NOTE,
);
