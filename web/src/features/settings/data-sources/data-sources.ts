/*
 * Holds the wording of the source classes and the rules that turn a source row into a key, a
 * freshness text, a provider and a place in a group. The functions keep no state and depend only
 * on their arguments.
 */
import type { DataPlane } from "#core/api/records/common.ts";
import type { DataSourceRow } from "#core/api/records/settings.ts";
import type { DataKind } from "#ui/money/data-kind-badge.tsx";

/**
 * The page shows the explanations and the filter items in this order. `kind` is compared with a
 * row's `klass`, so the two must be spelled alike.
 */
export const DATA_KIND_TEXTS: readonly { kind: DataKind; label: string; explanation: string }[] = [
  {
    kind: "actual",
    label: "Your account",
    explanation: "Seller-authorized data about your own Amazon business (orders, money, inventory).",
  },
  {
    kind: "public",
    label: "Public marketplace data",
    explanation: "Public Amazon information returned by a supported API under your authorization.",
  },
  {
    kind: "licensed",
    label: "Licensed data",
    explanation: "Third-party data used within its licence (Keepa).",
  },
  {
    kind: "estimate",
    label: "Calculated estimate",
    explanation: "Worked out by Zanquill from the data above; the method is shown where it appears.",
  },
  {
    kind: "history",
    label: "Zanquill observations",
    explanation: "What your workspace observed at the times it looked; not a complete record.",
  },
  {
    kind: "unavailable",
    label: "Unavailable",
    explanation: "No authorized source. Shown as unavailable, never estimated.",
  },
];

/**
 * Includes the feature so that equal metric names under two features get different keys.
 */
export const dataSourceKey = ({ feature, metric }: DataSourceRow) => `${feature}-${metric}`;

export function freshnessText(freshness: string | null): string {
  const text = freshness?.trim() ?? "";
  // The `?` lets the pattern match an empty string as well as one hyphen, en dash or em dash. "--"
  // is kept as text.
  const isEmptyOrDash = /^[-–—]?$/.test(text);
  return isEmptyOrDash ? "Nothing recorded yet" : text;
}

export function dataSourcePlane({
  klass,
  source,
}: Pick<DataSourceRow, "klass" | "source">): DataPlane | null {
  // The order decides: an unavailable source has no provider even if its text names one, and
  // "Keepa and SP-API" gives `keepa` because that test comes first.
  if (klass === "unavailable") return null;
  if (/keepa/i.test(source)) return "keepa";
  return /sp-api|amazon ads/i.test(source) ? "amazon" : null;
}

/** Returns the matching rows, grouped by feature. If `kind` is null, rows of every kind match. */
export function groupDataSources(rows: readonly DataSourceRow[], kind: DataKind | null, search: string) {
  // An empty search matches every row. `join` writes a null operation as an empty string, so
  // searching for "null" doesn't find it.
  const searchText = search.trim().toLowerCase();
  const matchingRows = rows.filter(
    ({ klass, feature, metric, source, operation }) =>
      (kind === null || klass === kind) &&
      [feature, metric, source, operation].join(" ").toLowerCase().includes(searchText),
  );
  // Groups follow the order in which their features first appear, and a feature without matches
  // gets no entry.
  return Map.groupBy(matchingRows, ({ feature }) => feature);
}
