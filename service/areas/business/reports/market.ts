/** Reports on products that the workspace has researched. They only use stored observations, without asking Amazon. */
import { observationsOf } from "#service/areas/research/observations.ts";
import {
  brandFigures,
  groupFigures,
  observedProductRow,
  observedProducts,
  type ObservedProduct as Seen,
} from "#service/areas/research/observed-groups.ts";
import { DAY, iso } from "#service/kernel/clock.ts";
import { sorted } from "#service/kernel/lists.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import type { Product } from "#service/world/world.ts";
import { capitalize, countOf } from "#shared/format.ts";
import {
  type Column,
  type MetricRow,
  metricsSection,
  notesSection,
  type ReportBody,
  tableSection,
} from "./sections.ts";

const OBSERVED = {
  source: "Your workspace's observations",
  empty_message: "Nothing observed yet. Products appear here once you have researched them.",
};
const COVERAGE = "Only products your workspace has researched are included, each as it was last observed.";
const SCORE_NOTE =
  "Opportunity scores range from 0 to 10. They don't include profitability, because it depends on your buy cost.";
const HISTORY_DAYS = 180;

const lastSeen = (workspace: Workspace, asins: readonly string[]) =>
  observedProducts(
    workspace,
    asins.flatMap((asin) => workspace.world.product(asin) ?? []),
  );

const observedWhere = (workspace: Workspace, matches: (product: Product) => boolean) =>
  observedProducts(workspace, observationsOf(workspace).products().filter(matches));

const scoreOf = (group: readonly Seen[]) => groupFigures(group).score.score;

const ASIN: Column<Pick<Seen, "product">> = ["ASIN", "text", ({ product }) => product.asin];
const TITLE: Column<Pick<Seen, "product">> = ["Product", "text", ({ product }) => product.title];
const MARKET: Column<Pick<Seen, "price" | "offers" | "rank">>[] = [
  ["Featured Offer", "usd", ({ price }) => price, "None"],
  ["Offers", "count", ({ offers }) => offers?.length ?? null],
  ["Sales rank", "count", ({ rank }) => rank, "No rank"],
];
const AMAZON: Column<Seen> = ["Amazon sells it", "bool", (seen) => observedProductRow(seen).amazon_present];
const SCORE: Column<Seen> = ["Opportunity", "number", (seen) => scoreOf([seen])];
const WHEN: Column<Pick<Seen, "at">> = ["Observed", "datetime", ({ at }) => iso(at)];

const SPREAD: Column<readonly Seen[]>[] = [
  ["Lowest price", "usd", (group) => groupFigures(group).figures.min_price],
  ["Average price", "usd", (group) => groupFigures(group).figures.avg_price],
  ["Highest price", "usd", (group) => groupFigures(group).figures.max_price],
];

function summaryOf(seen: readonly Seen[], figuresOf: typeof groupFigures) {
  const { figures, score } = figuresOf(seen);
  return metricsSection(
    "Summary",
    [
      ["Products observed", "count", seen.length],
      ["Opportunity score", "number", score.score],
      ["Average number of offers", "number", figures.avg_offers],
      ["Products Amazon sells itself", "pct", figures.amazon_pct],
      ["Median sales rank", "count", figures.median_bsr],
      ...SPREAD.map(([label, type, of]): MetricRow => [label, type, of(seen)]),
    ],
    OBSERVED,
  );
}

const largestFirst = <Key, Item>(groups: Map<Key, Item[]>) =>
  sorted([...groups.values()], (group) => group.length, "desc");

export function brandReport(workspace: Workspace, brand: string): ReportBody {
  const seen = observedWhere(workspace, (product) => product.brand === brand);
  const offers = seen.flatMap(({ offers }) => offers ?? []);
  return {
    title: `Brand research: ${brand}`,
    subtitle: `${countOf(seen.length, "product")} observed`,
    sections: [
      summaryOf(seen, brandFigures),
      tableSection(
        "Products",
        sorted(seen, (it) => scoreOf([it]), "desc"),
        [ASIN, TITLE, ...MARKET, AMAZON, SCORE, WHEN],
        OBSERVED,
      ),
      tableSection(
        "Observed sellers",
        largestFirst(Map.groupBy(offers, ({ seller }) => seller)),
        [
          ["Seller", "text", ([first]) => first!.seller.name],
          ["Seller ID", "text", ([first]) => first!.seller.id],
          ["Offers", "count", (own) => own.length],
          ["Featured Offers", "count", (own) => own.filter(({ buyBox }) => buyBox).length],
        ],
        { ...OBSERVED, most: 100, ordering: "most offers first" },
      ),
      notesSection(COVERAGE, SCORE_NOTE),
    ],
  };
}

export function categoryReport(workspace: Workspace, category?: string, subcategory?: string): ReportBody {
  const is = (name: string, wanted?: string) => !wanted || name.toLowerCase() === wanted.toLowerCase();
  const seen = observedWhere(
    workspace,
    (it) => is(it.category.name, category) && is(it.subcategory, subcategory),
  );
  const groups = (title: string, heading: string, nameOf: (product: Product) => string) =>
    tableSection<Seen[]>(
      title,
      largestFirst(Map.groupBy(seen, ({ product }) => nameOf(product))),
      [
        [heading, "text", ([first]) => nameOf(first!.product)],
        ["Products", "count", (group) => group.length],
        ...SPREAD,
        ["Average offers", "number", (group) => groupFigures(group).figures.avg_offers],
      ],
      { ...OBSERVED, most: 100, ordering: "most products first" },
    );
  return {
    title: `Category analysis: ${[category, subcategory].filter(Boolean).join(" › ") || "All categories"}`,
    subtitle: `${countOf(seen.length, "product")} observed`,
    sections: [
      summaryOf(seen, groupFigures),
      groups("Subcategories", "Subcategory", (product) => product.subcategory),
      groups("Brands", "Brand", (product) => product.brand),
      notesSection(COVERAGE, SCORE_NOTE),
    ],
  };
}

/** Creates a report on chosen ASINs. The report also lists those without any data. */
const onAsins =
  (title: string, sectionsOf: (seen: Seen[], workspace: Workspace) => ReportBody["sections"], note: string) =>
  (workspace: Workspace, asins: readonly string[]): ReportBody => {
    const seen = lastSeen(workspace, asins);
    const missing = asins.filter((asin) => !seen.some(({ product }) => product.asin === asin));
    return {
      title,
      subtitle: `${seen.length} of ${countOf(asins.length, "ASIN")} observed`,
      sections: [
        ...sectionsOf(seen, workspace),
        notesSection(
          missing.length > 0 &&
            `Not observed yet: ${missing.join(", ")}. Open a product in Product Research to observe it.`,
          note,
        ),
      ],
    };
  };

export const competitionReport = onAsins(
  "Competition",
  (seen) => [
    tableSection(
      "Products",
      seen,
      [
        ASIN,
        TITLE,
        ...MARKET,
        ["FBA offers", "count", (it) => observedProductRow(it).fba_offers],
        AMAZON,
        SCORE,
        WHEN,
      ],
      OBSERVED,
    ),
    tableSection(
      "Offers",
      seen.flatMap(({ product, offers }) => (offers ?? []).map((offer) => ({ product, ...offer }))),
      [
        ASIN,
        ["Seller", "text", ({ seller }) => seller.name ?? seller.id],
        ["Fulfillment", "text", ({ fulfillment }) => (fulfillment === "AMZ" ? "Amazon" : fulfillment)],
        ["Price", "usd", ({ price }) => price],
        ["Featured Offer", "bool", ({ buyBox }) => buyBox],
      ],
      OBSERVED,
    ),
  ],
  SCORE_NOTE,
);

export const priceHistoryReport = onAsins(
  "Historical price analysis",
  (seen, workspace) => {
    const observations = observationsOf(workspace);
    const since = workspace.clock.now() - HISTORY_DAYS * DAY;
    const histories = seen
      .map((latest) =>
        observations
          .of(latest.product.asin)
          .filter(({ at }) => at >= since)
          .map((observation): Seen => {
            const { at, market, offers } = observations.seen(observation);
            // If Amazon doesn't return a product's offers now, leave them out of past observations too.
            return {
              ...latest,
              at,
              rank: market.rank,
              ...(latest.offers && { price: market.price, offers }),
            };
          }),
      )
      .filter((history) => history.length > 0);
    return [
      tableSection(
        "Price range",
        histories,
        [
          ["ASIN", "text", ([first]) => first!.product.asin],
          ["Product", "text", ([first]) => first!.product.title],
          ["Observations", "count", (history) => history.length],
          ["Covering", "days", (history) => Math.round((history.at(-1)!.at - history[0]!.at) / DAY)],
          ...SPREAD,
        ],
        OBSERVED,
      ),
      tableSection("Observations", histories.flat(), [ASIN, WHEN, ...MARKET], OBSERVED),
    ];
  },
  `Shows only the times your workspace looked up a product in the last ${HISTORY_DAYS} days. Prices in between are unknown.`,
);

export const comparisonReport = onAsins(
  "Product comparison",
  (seen) => [
    tableSection(
      "Side by side",
      seen,
      [
        ASIN,
        TITLE,
        ["Brand", "text", ({ product }) => product.brand],
        ["Category", "text", ({ product }) => product.category.name],
        ...MARKET,
        AMAZON,
        ["Weight (lb)", "number", ({ product }) => product.weight],
        ["Eligibility", "text", ({ eligibility }) => eligibility && capitalize(eligibility)],
        SCORE,
        WHEN,
      ],
      OBSERVED,
    ),
  ],
  SCORE_NOTE,
);
