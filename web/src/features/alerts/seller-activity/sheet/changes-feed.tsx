/*
 * Shows the alert history for one view as a feed grouped by day. The view picks its set of change
 * kinds from a table, and those kinds, the seller and the period form the query sent to the
 * endpoint. The text search works differently: it narrows the rows already fetched and sends no
 * request. What is left is grouped by day, and each change becomes an entry with a badge, a
 * sentence and a time. Search text, change type and period are state of the feed, while the
 * selected seller comes from the parent and is shared with the other views.
 */
import { useQuery } from "@tanstack/react-query";
import { useState } from "react";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { OfferChangeKind, OfferWatchChange } from "#core/api/records/alerts.ts";
import { formatCount } from "#shared/format.ts";
import { filterByText } from "#ui/controls/typed-text.ts";
import { Badge } from "#ui/display/badge.tsx";
import { RelativeTime } from "#ui/display/relative-time.tsx";
import { LABEL_STYLE } from "#ui/display/text-styles.ts";
import { groupByDay } from "#ui/filter/day-groups.ts";
import { FilterSearch } from "#ui/filter/filter-search.tsx";
import { useToday } from "#ui/hooks/use-age.ts";
import { enableRowNavigation } from "#ui/keyboard/row-navigation.ts";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { QueryContent } from "#ui/status/query-content.tsx";
import { EmptyState } from "#ui/status/states.tsx";
import { RowsInView } from "#ui/table/rows-in-view.tsx";
import { offerChangeText } from "../../offer-change-text.ts";
import { OFFER_CHANGE_BADGES } from "../vocabulary.ts";
import { FilteredPanel } from "./filtered-panel.tsx";
import { FilterSelect, type SellerFilterProps, SellerSelect } from "./parts.tsx";

/** The kinds of changes in each feed, and the text to show if there are none. */
const FEEDS = {
  new: {
    kinds: ["new", "returned", "first_observed"],
    title: "No new product alerts",
    body: "When a tracked seller appears on a product where a complete earlier check didn't include them, it's listed here. The first check of each product is a baseline and never alerts.",
  },
  removed: {
    kinds: ["removed"],
    title: "No removed product alerts",
    body: "A seller is reported as no longer observed only after repeated complete offer lists without them. A list of more than 20 offers is never taken as proof.",
  },
  prices: {
    kinds: ["price", "fulfillment", "offer_count", "buy_box"],
    title: "No price changes yet",
    body: "Price changes above your threshold, switches between FBA and merchant fulfillment, big changes in the number of competing offers and Buy Box wins and losses (when that alert is on) appear here.",
  },
} satisfies Record<string, { kinds: OfferChangeKind[]; title: string; body: string }>;

/**
 * Replaces the view's own empty text only while there is search text. A list left empty by the
 * seller, type or period filter keeps the text from the view's table entry.
 */
const NO_MATCH = { title: "No alerts match your search", body: "Try another ASIN or title." };
/**
 * Value and label pairs for the period select, such as "7" with "Last 7 days". The values stay
 * text because a select works with text; the query turns them into numbers.
 */
const PERIODS = ["7", "30", "90"].map((days) => [days, `Last ${days} days`] as const);

/**
 * Needs a fresh mount for each view, which the caller provides by keying on the view. Without
 * that, the type picked in one view would stay selected in the next.
 */
export function OfferWatchChangesFeed({
  view,
  ...sellerFilter
}: SellerFilterProps & { view: keyof typeof FEEDS }) {
  // These kinds serve twice: they limit the request and they fill the type select, which is left
  // out when a view has a single kind, as "removed" does.
  const { kinds } = FEEDS[view];
  const [search, setSearch] = useState("");
  const [selectedKind, selectKind] = useState("");
  const [days, setDays] = useState("30");
  // The "All changes" choice keeps every kind of the view, so in "prices" all four are sent;
  // picking "price" sends just that one. A picked kind that the view doesn't have would leave an
  // empty list of kinds.
  const query = {
    kind: kinds.filter((kind) => selectedKind === "" || kind === selectedKind),
    competitor_id: sellerFilter.sellerId,
    days: Number(days),
  };
  // The whole query object is part of the key, so each combination of kinds, seller and period is
  // cached separately. A new filter must go into this object, or the feed would show rows cached
  // for another choice.
  const changesQuery = useQuery({
    queryKey: qk.competitorEvents(query),
    queryFn: () => endpoints.competitorEvents(query),
  });

  // Data is undefined until the first response, so an empty list stands in for it. The loading
  // state comes from QueryContent, which keeps that empty list from reading as "no alerts".
  const matches = filterByText(changesQuery.data ?? [], search, ({ asin, title }) => [asin, title]);
  const emptyText = search ? NO_MATCH : FEEDS[view];
  return (
    <FilteredPanel
      title="Changes"
      count={matches.length > 0 ? `${formatCount(matches.length, "change")} · last ${days} days` : undefined}
      filters={
        <>
          <FilterSearch
            label="Search alerts"
            placeholder="Search ASIN or title"
            value={search}
            onChange={setSearch}
          />
          <SellerSelect {...sellerFilter} />
          {kinds.length > 1 && (
            <FilterSelect
              label="Change type"
              value={selectedKind}
              options={[
                ["", "All changes"],
                ...kinds.map((kind) => [kind, OFFER_CHANGE_BADGES[kind]!.label] as const),
              ]}
              onChange={selectKind}
            />
          )}
          <FilterSelect label="Period" value={days} options={PERIODS} onChange={setDays} />
        </>
      }
    >
      <QueryContent query={changesQuery} dataName="the changes" loading={<TableSkeleton rows={4} />}>
        {() =>
          matches.length > 0 ? (
            <ChangesByDay changes={matches} />
          ) : (
            <EmptyState title={emptyText.title}>{emptyText.body}</EmptyState>
          )
        }
      </QueryContent>
    </FilteredPanel>
  );
}

/**
 * Calls the useToday hook, so it has to stay a component of its own. The feed renders it inside a
 * condition, where calling the hook directly would break React's hook order. Sections outside the
 * viewport skip their layout and painting, with 20rem reserved as their height until the browser
 * has measured them, so a long feed stays quick to scroll.
 */
const ChangesByDay = ({ changes }: { changes: OfferWatchChange[] }) =>
  groupByDay(changes, ({ occurred_at }) => occurred_at, useToday()).map(({ key, label, items }) => (
    <section
      key={key}
      aria-label={label}
      className="[contain-intrinsic-size:auto_20rem] [content-visibility:auto]"
    >
      <h4 className={`${LABEL_STYLE} border-rule border-t bg-band px-panel py-1.5`}>{label}</h4>
      <ol ref={enableRowNavigation}>
        <RowsInView as="li" rows={items} rowKey={({ id }) => id}>
          {(change, rowProps) => (
            <li
              {...rowProps}
              className="flex items-start justify-between gap-4 border-rule border-t px-panel py-2.5"
            >
              <ChangeEntry change={change} />
            </li>
          )}
        </RowsInView>
      </ol>
    </section>
  ));

/**
 * Falls back to the ASIN when the title is missing or blank. A change without a seller name, such
 * as one about the listing as a whole, reads "All offers".
 */
function ChangeEntry({ change }: { change: OfferWatchChange }) {
  const { kind, asin, title, competitor_name, notified, occurred_at } = change;
  // A kind without a badge entry gives undefined here, and the optional access below then renders
  // a badge without a label instead of throwing.
  const badge = OFFER_CHANGE_BADGES[kind];
  return (
    <>
      <div className="grid min-w-0 gap-0.5">
        <p className="flex min-w-0 items-center gap-2 font-medium text-copy text-ink">
          <Badge variant={badge?.variant}>{badge?.label}</Badge>
          <span className="truncate">{title || asin}</span>
        </p>
        <p className="text-copy text-ink-2">{offerChangeText(change)}</p>
        <p className="text-ink-3 text-label">
          {asin} · {competitor_name ?? "All offers"}
          {!notified && " · Not alerted yet"}
        </p>
      </div>
      <RelativeTime timestamp={occurred_at} className="shrink-0 text-ink-3 text-label" />
    </>
  );
}
