import type { KeepaSellerProfile, SellerResearch } from "#core/api/records/sellers.ts";
import { keepaProductLink } from "#frame/navigation/page-links.ts";
import { dotted } from "#shared/format.ts";
import { TimeSeriesChart } from "#ui/chart/time-series-chart.tsx";
import { NameLink } from "#ui/controls/name-link.tsx";
import { RelativeTime } from "#ui/display/relative-time.tsx";
import { steppedRows } from "#ui/keyboard/stepped-rows.ts";
import { PanelSubhead } from "#ui/page/panel.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { QuietLine } from "#ui/status/quiet-line.tsx";
import { TryAgainButton } from "#ui/status/states.tsx";
import { useFirstRows } from "#ui/table/first-rows.tsx";
import { LIST_LINE, SecondLine } from "../parts/cells.tsx";
import { OFFERS_PER_DAY, OffersPerDay } from "./observed-parts.tsx";
import { KeepaPanel, NOT_AVAILABLE, ObservedPanel, PlanePanel } from "./plane-panel.tsx";
import type { SellerProfile } from "./use-seller-profile.tsx";

interface ChangesViewProps {
  research: SellerResearch;
  seller: SellerProfile;
}

export const ChangesView = ({ research, seller }: ChangesViewProps) => (
  <div className="grid gap-4">
    <section aria-label="Product changes">
      <StorefrontChanges research={research} seller={seller} />
    </section>
    <section aria-label="Historical observations" className="grid gap-4">
      <KeepaPanel research={research} title="Rating and storefront history">
        {(profile) => <Histories profile={profile} />}
      </KeepaPanel>
      <ObservedPanel first observed={seller.observed} title={OFFERS_PER_DAY}>
        {(observed) => <OffersPerDay seller={observed} />}
      </ObservedPanel>
    </section>
  </div>
);

function noChanges({ research, seller: { changes } }: ChangesViewProps) {
  if (!research.keepa_available) return NOT_AVAILABLE;
  if (!research.competitor_id)
    return (
      <QuietLine>
        Product changes are recorded once you track this seller with storefront monitoring.
      </QuietLine>
    );
  if (changes.data)
    return changes.data.length === 0 && <QuietLine>No storefront changes in the last 90 days.</QuietLine>;
  if (!changes.error) return <TableSkeleton rows={4} />;
  return (
    <div role="alert" className="flex items-center gap-3 text-copy text-negative">
      Couldn't load the storefront changes.
      <TryAgainButton onRetry={changes.refetch} />
    </div>
  );
}

const FIRST_CHANGES = 10;

function StorefrontChanges(props: ChangesViewProps) {
  const { shown, toggle } = useFirstRows(props.seller.changes.data ?? [], FIRST_CHANGES, "mx-panel my-3");
  const instead = noChanges(props);
  return (
    <PlanePanel plane="keepa" title="Storefront changes" flush={!instead}>
      {instead || (
        <ul ref={steppedRows}>
          {shown.map(({ id, asin, title, line, occurred_at }) => (
            <li key={id} className={`${LIST_LINE} justify-between`}>
              {asin ? (
                <span className="min-w-0 *:truncate">
                  <NameLink href={keepaProductLink(asin)} className="block font-normal">
                    {line}
                  </NameLink>
                  <SecondLine>{dotted(asin, title)}</SecondLine>
                </span>
              ) : (
                line
              )}
              <RelativeTime at={occurred_at} className="shrink-0 text-ink-3 text-label" />
            </li>
          ))}
        </ul>
      )}
      {!instead && toggle}
    </PlanePanel>
  );
}

const pointsOf = (history: readonly (readonly [string, ...(number | null)[]])[], figure: number) =>
  history.map((entry) => [entry[0].slice(0, 10), entry[figure]] as const);

function Histories({ profile }: { profile: KeepaSellerProfile }) {
  const ratings = profile.rating_history ?? [];
  const sizes = profile.storefront_history ?? [];
  return (
    <div className="grid gap-x-8 gap-y-4 xl:grid-cols-2">
      <div role="group" aria-label="Rating history">
        <PanelSubhead>Rating and ratings count</PanelSubhead>
        {ratings.length === 0 ? (
          <QuietLine>No history yet.</QuietLine>
        ) : (
          <TimeSeriesChart
            ariaLabel="Rating history"
            series={[
              { key: "rating", label: "Rating %", unit: "percent", points: pointsOf(ratings, 1) },
              {
                key: "ratings",
                label: "Ratings",
                unit: "count",
                axis: "right",
                points: pointsOf(ratings, 2),
              },
            ]}
          />
        )}
      </div>
      <div role="group" aria-label="Storefront size history">
        <PanelSubhead>Storefront size</PanelSubhead>
        {sizes.length === 0 ? (
          <QuietLine>Keepa's size history comes with the storefront list (Products view).</QuietLine>
        ) : (
          <TimeSeriesChart
            ariaLabel="Storefront size history"
            series={[{ key: "listings", label: "Listings", unit: "count", points: pointsOf(sizes, 1) }]}
          />
        )}
      </div>
    </div>
  );
}
