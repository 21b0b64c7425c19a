/*
 * Shows what changed for a seller over time: a list of storefront changes above charts of rating,
 * storefront size and offers observed per day. The changes come from the profile state's own
 * request, the rating and size charts from the Keepa profile in the research record, and the
 * offers chart from the workspace's observations. Each source can be absent or still loading
 * without blocking the others, because each panel picks its own fallback.
 */
import type { KeepaSellerProfile, SellerResearch } from "#core/api/records/sellers.ts";
import { getKeepaProductLink } from "#frame/navigation/page-links.ts";
import { joinWithDots } from "#shared/format.ts";
import { TimeSeriesChart } from "#ui/chart/time-series-chart.tsx";
import { NameLink } from "#ui/controls/name-link.tsx";
import { RelativeTime } from "#ui/display/relative-time.tsx";
import { enableRowNavigation } from "#ui/keyboard/row-navigation.ts";
import { PanelSubhead } from "#ui/page/panel.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { MutedParagraph } from "#ui/status/muted-text.tsx";
import { TryAgainButton } from "#ui/status/states.tsx";
import { useFirstRows } from "#ui/table/first-rows.tsx";
import { LIST_ROW_STYLE, SecondLine } from "../parts/cells.tsx";
import { OFFERS_PER_DAY_TITLE, OffersPerDayChart } from "./observed-parts.tsx";
import { KeepaPanel, NOT_AVAILABLE_NOTE, ObservedPanel, PlanePanel } from "./plane-panel.tsx";
import type { SellerProfileState } from "./use-seller-profile.tsx";

interface ChangesViewProps {
  research: SellerResearch;
  profileState: SellerProfileState;
}

/**
 * The offers panel is marked isFirst because it is the only observed panel in this view. Without
 * that flag, nothing here would show that the observations are loading or failed to load.
 */
export const ChangesView = ({ research, profileState }: ChangesViewProps) => (
  <div className="grid gap-4">
    <section aria-label="Product changes">
      <StorefrontChanges research={research} profileState={profileState} />
    </section>
    <section aria-label="Historical observations" className="grid gap-4">
      <KeepaPanel research={research} title="Rating and storefront history">
        {(profile) => <HistoryCharts profile={profile} />}
      </KeepaPanel>
      <ObservedPanel isFirst observed={profileState.observed} title={OFFERS_PER_DAY_TITLE}>
        {(observed) => <OffersPerDayChart seller={observed} />}
      </ObservedPanel>
    </section>
  </div>
);

/**
 * Returns what to show instead of the list, or false when there are rows to list. It is called as
 * a plain function because the caller tests the result: a rendered element would be truthy even if
 * it showed nothing. The order matters: availability and tracking come first, since without them a
 * loading skeleton or an error would hide the real reason for the empty panel.
 */
function renderPlaceholder({ research, profileState: { changes } }: ChangesViewProps) {
  if (!research.keepa_available) return NOT_AVAILABLE_NOTE;
  if (!research.competitor_id)
    return (
      <MutedParagraph>
        Product changes are recorded once you track this seller with storefront monitoring.
      </MutedParagraph>
    );
  // An empty array is truthy, so this branch handles both loaded cases: 0 rows give the paragraph,
  // 3 rows give false. Data is tested before the error, so rows already held stay on screen even
  // if an error is set as well.
  if (changes.data)
    return (
      changes.data.length === 0 && <MutedParagraph>No storefront changes in the last 90 days.</MutedParagraph>
    );
  // Neither data nor an error means the request has no outcome yet, so this shows the skeleton.
  if (!changes.error) return <TableSkeleton rows={4} />;
  return (
    <div role="alert" className="flex items-center gap-3 text-copy text-negative">
      Couldn't load the storefront changes.
      <TryAgainButton onRetry={changes.refetch} />
    </div>
  );
}

const INITIAL_ROW_COUNT = 10;

function StorefrontChanges(props: ChangesViewProps) {
  // Hooks must run on every render, so this is called whatever the placeholder turns out to be,
  // with an empty list until the data arrives.
  const { visibleRows, toggleButton } = useFirstRows(
    props.profileState.changes.data ?? [],
    INITIAL_ROW_COUNT,
    "mx-panel my-3",
  );
  // This one value switches three things together: the panel is flush only around the list, the
  // list replaces the placeholder, and the toggle button appears only with the list. A change
  // without an ASIN has no product to link to, so its line is plain text.
  const placeholder = renderPlaceholder(props);
  return (
    <PlanePanel plane="keepa" title="Storefront changes" flush={!placeholder}>
      {placeholder || (
        <ul ref={enableRowNavigation}>
          {visibleRows.map(({ id, asin, title, line, occurred_at }) => (
            <li key={id} className={`${LIST_ROW_STYLE} justify-between`}>
              {asin ? (
                <span className="min-w-0 *:truncate">
                  <NameLink href={getKeepaProductLink(asin)} className="block font-normal">
                    {line}
                  </NameLink>
                  <SecondLine>{joinWithDots(asin, title)}</SecondLine>
                </span>
              ) : (
                line
              )}
              <RelativeTime timestamp={occurred_at} className="shrink-0 text-ink-3 text-label" />
            </li>
          ))}
        </ul>
      )}
      {!placeholder && toggleButton}
    </PlanePanel>
  );
}

/**
 * Keeps the first ten characters, which in an ISO timestamp are the year, month and day. Two
 * entries from the same day therefore get the same x value in a chart.
 */
const getDatePart = (time: string) => time.slice(0, 10);

/**
 * Each rating entry is a tuple of time, percentage and count, read by position. Both rating series
 * come from the same array, so their points share dates. The count has its own right-hand axis
 * because a percentage stops at 100 while a count can run into the thousands and would flatten the
 * other line.
 */
function HistoryCharts({ profile }: { profile: KeepaSellerProfile }) {
  const ratings = profile.rating_history ?? [];
  // Entries here are pairs of time and count. The two histories are checked separately, so one
  // chart can show while the other has only its note.
  const storefrontSizes = profile.storefront_history ?? [];
  return (
    <div className="grid gap-x-8 gap-y-4 xl:grid-cols-2">
      <div role="group" aria-label="Rating history">
        <PanelSubhead>Rating and ratings count</PanelSubhead>
        {ratings.length === 0 ? (
          <MutedParagraph>No history yet.</MutedParagraph>
        ) : (
          <TimeSeriesChart
            ariaLabel="Rating history"
            series={[
              {
                key: "rating",
                label: "Rating %",
                unit: "percent",
                points: ratings.map(([time, percent]) => [getDatePart(time), percent]),
              },
              {
                key: "ratings",
                label: "Ratings",
                unit: "count",
                axis: "right",
                points: ratings.map(([time, _percent, count]) => [getDatePart(time), count]),
              },
            ]}
          />
        )}
      </div>
      <div role="group" aria-label="Storefront size history">
        <PanelSubhead>Storefront size</PanelSubhead>
        {storefrontSizes.length === 0 ? (
          <MutedParagraph>
            Keepa's size history comes with the storefront list (Products view).
          </MutedParagraph>
        ) : (
          <TimeSeriesChart
            ariaLabel="Storefront size history"
            series={[
              {
                key: "listings",
                label: "Listings",
                unit: "count",
                points: storefrontSizes.map(([time, count]) => [getDatePart(time), count]),
              },
            ]}
          />
        )}
      </div>
    </div>
  );
}
