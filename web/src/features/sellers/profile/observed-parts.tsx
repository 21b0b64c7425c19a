/*
 * Holds the pieces that present the workspace's own observations of a seller: a daily offers
 * chart, a summary of figures, and a ranked list with bars. The chart and its title are exported
 * so that other views can show them as a panel of their own, and the summary embeds the same chart
 * when the layout leaves it room.
 */
import type { ObservedSeller } from "#core/api/records/sellers.ts";
import { formatDay, formatInteger, formatPercent } from "#shared/format.ts";
import { MiniBarChart } from "#ui/chart/mini-bar-chart.tsx";
import { NameLink } from "#ui/controls/name-link.tsx";
import { useAge } from "#ui/hooks/use-age.ts";
import { PanelSubhead } from "#ui/page/panel.tsx";
import { MutedParagraph } from "#ui/status/muted-text.tsx";
import { formatExactPercent } from "../entity-format.ts";
import { KnownFigures } from "./known-figures.tsx";
import { MAIN_FIGURES, ShareBar } from "./plane-panel.tsx";

export const OFFERS_PER_DAY_TITLE = "Offers observed per day";

/**
 * A missing history gives an empty chart. If a date can't be formatted, its raw text is used, so
 * the point keeps a label.
 */
export const OffersPerDayChart = ({
  seller: { history },
  height,
}: {
  seller: ObservedSeller;
  height?: number;
}) => (
  <MiniBarChart
    label={OFFERS_PER_DAY_TITLE}
    data={(history ?? []).map(({ date, offers }) => ({ date: formatDay(date) ?? date, offers }))}
    xKey="date"
    yKey="offers"
    height={height}
  />
);

export function ObservedSummary({ seller }: { seller: ObservedSeller }) {
  const { summary } = seller;
  const lastSeen = useAge(summary.last_observed_at);
  // With the main figures in the header, the product count is left out here, and the last-seen age
  // and the chart take its place.
  const { areInHeader } = MAIN_FIGURES;
  return (
    <>
      <KnownFigures
        cols={2}
        figures={[
          !areInHeader && { label: "Products observed", size: "lg", value: formatInteger(summary.products) },
          { label: "Offers observed", value: formatInteger(summary.offers) },
          { label: "FBA share of offers", value: formatPercent(summary.fba_pct, 0) },
          { label: "Feedback on offers", value: formatExactPercent(summary.feedback_pct) },
          areInHeader && { label: "Last seen", size: "sm", value: lastSeen },
        ]}
      />
      {areInHeader && (
        <>
          <PanelSubhead>{OFFERS_PER_DAY_TITLE}</PanelSubhead>
          <OffersPerDayChart seller={seller} height={150} />
        </>
      )}
    </>
  );
}

interface RankedNameListProps {
  label: string;
  /**
   * The name is also the list key, so names must be unique. Rows are shown in the order given;
   * nothing here sorts them.
   */
  rows: { name: string; href: string; count: number }[];
  emptyText: string;
}

export function RankedNameList({ label, rows, emptyText }: RankedNameListProps) {
  if (rows.length === 0) return <MutedParagraph>{emptyText}</MutedParagraph>;
  // Bars are scaled to the largest count, not to the total: counts of 8 and 2 give 100% and 25%.
  // The floor of 1 avoids dividing 0 by 0 when every count is zero.
  const maxCount = Math.max(1, ...rows.map(({ count }) => count));
  return (
    <ul aria-label={label} className="grid gap-3 text-copy">
      {rows.map(({ name, href, count }) => (
        <li key={name} className="grid gap-1">
          <div className="flex justify-between gap-4">
            <NameLink href={href} className="truncate">
              {name}
            </NameLink>
            <span className="text-ink-2 tabular-nums">{formatInteger(count)}</span>
          </div>
          <ShareBar plane="amazon" percent={(100 * count) / maxCount} />
        </li>
      ))}
    </ul>
  );
}
