/*
 * Renders one seller's storefront report as a panel with a grid of figures and a list of brands,
 * categories and listing changes. It holds no state and fetches nothing: everything comes from the
 * `report` prop.
 */
import type { KeepaStorefrontReport } from "#core/api/records/keepa.ts";
import { formatDate, formatInteger, parseServerTime } from "#shared/format.ts";
import { KeyValueList, KeyValueRow } from "#ui/display/key-value.tsx";
import { StatCell, StatGrid } from "#ui/display/stat-grid.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { KeepaValue } from "../rows/keepa-facts.tsx";
import { percentText } from "../rows/keepa-figures.ts";

/**
 * Joins the counts in entry order, so `{ Toys: 12, Games: 3 }` becomes "Toys (12), Games (3)". An
 * empty record joins to an empty string, which is falsy, so the fallback text appears.
 */
const formatCounts = (counts: Record<string, number>) =>
  Object.entries(counts)
    .map(([name, count]) => `${name} (${count})`)
    .join(", ") || "None recorded";

export function StorefrontSummary({ report }: { report: KeepaStorefrontReport }) {
  const { name, seller_id, overlap, changes } = report;
  // The order here is the order in the grid, and each label is also the React key, so labels must
  // stay unique.
  const figures = {
    Listed: formatInteger(report.total_listed),
    Analyzed: formatInteger(report.analyzed),
    Rating: percentText(report.rating),
    Ratings: formatInteger(report.rating_count),
    "In your leads": formatInteger(overlap.leads),
    "In watchlists": formatInteger(overlap.watchlists),
  };
  // Without a name, the seller ID becomes the title and the description is left out, so the ID
  // isn't shown twice.
  return (
    <Panel title={name || seller_id} description={name && <span className="font-mono">{seller_id}</span>}>
      <StatGrid cols={3}>
        {Object.entries(figures).map(([label, value]) => (
          <StatCell key={label} label={label}>
            <KeepaValue value={value} />
          </StatCell>
        ))}
      </StatGrid>
      <KeyValueList>
        <KeyValueRow label="Brands">{formatCounts(report.brands)}</KeyValueRow>
        <KeyValueRow label="Categories">{formatCounts(report.categories)}</KeyValueRow>
        {changes && (
          <KeyValueRow label={`Since ${formatDate(parseServerTime(changes.since))}`}>
            {changes.new.length} new, {changes.removed.length} removed listings
          </KeyValueRow>
        )}
      </KeyValueList>
    </Panel>
  );
}
