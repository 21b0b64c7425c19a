import type { ObservedSeller } from "#core/api/records/sellers.ts";
import { formatDay, formatInteger, formatPercent } from "#shared/format.ts";
import { MiniBarChart } from "#ui/chart/mini-bar-chart.tsx";
import { NameLink } from "#ui/controls/name-link.tsx";
import { useAge } from "#ui/hooks/use-age.ts";
import { PanelSubhead } from "#ui/page/panel.tsx";
import { QuietLine } from "#ui/status/quiet-line.tsx";
import { percentAsSent } from "../entity-format.ts";
import { KnownFigures } from "./known-figures.tsx";
import { CHIEF_FIGURES, ShareBar } from "./plane-panel.tsx";

export const OFFERS_PER_DAY = "Offers observed per day";

export const OffersPerDay = ({
  seller: { history },
  height,
}: {
  seller: ObservedSeller;
  height?: number;
}) => (
  <MiniBarChart
    label={OFFERS_PER_DAY}
    data={(history ?? []).map(({ date, offers }) => ({ date: formatDay(date) ?? date, offers }))}
    xKey="date"
    yKey="offers"
    height={height}
  />
);

export function ObservedSummary({ seller }: { seller: ObservedSeller }) {
  const { summary } = seller;
  const seen = useAge(summary.last_observed_at);
  const { inHeader } = CHIEF_FIGURES;
  return (
    <>
      <KnownFigures
        cols={2}
        figures={[
          !inHeader && { label: "Products observed", size: "lg", value: formatInteger(summary.products) },
          { label: "Offers observed", value: formatInteger(summary.offers) },
          { label: "FBA share of offers", value: formatPercent(summary.fba_pct, 0) },
          { label: "Feedback on offers", value: percentAsSent(summary.feedback_pct) },
          inHeader && { label: "Last seen", size: "sm", value: seen },
        ]}
      />
      {inHeader && (
        <>
          <PanelSubhead>{OFFERS_PER_DAY}</PanelSubhead>
          <OffersPerDay seller={seller} height={150} />
        </>
      )}
    </>
  );
}

interface RankedNameListProps {
  label: string;
  rows: { name: string; href: string; count: number }[];
  empty: string;
}

export function RankedNameList({ label, rows, empty }: RankedNameListProps) {
  if (rows.length === 0) return <QuietLine>{empty}</QuietLine>;
  const largest = Math.max(1, ...rows.map(({ count }) => count));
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
          <ShareBar plane="amazon" percent={(100 * count) / largest} />
        </li>
      ))}
    </ul>
  );
}
