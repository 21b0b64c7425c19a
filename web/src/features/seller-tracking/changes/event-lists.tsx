/*
 * Renders storefront events either as a compact list or as a panel grouped by day. Both hand their
 * rows to `RowsInView` with the same row limit, and both take badge and detail texts from the
 * event text helpers. The grouped list first flattens days and events into one array, because
 * `RowsInView` takes a single list of rows. The small components at the end are shared by both
 * kinds of row, so an event has the same badges and subject in either.
 */
import { Store } from "lucide-react";
import { useMemo } from "react";
import type { StorefrontEvent } from "#core/api/records/seller-tracking.ts";
import { getKeepaProductLink, trackedSellerLink } from "#frame/navigation/page-links.ts";
import { formatInteger } from "#shared/format.ts";
import { Link } from "#ui/controls/link.tsx";
import { Badge } from "#ui/display/badge.tsx";
import { RelativeTime } from "#ui/display/relative-time.tsx";
import { LABEL_STYLE } from "#ui/display/text-styles.ts";
import { type DayGroup, groupByDay } from "#ui/filter/day-groups.ts";
import { useToday } from "#ui/hooks/use-age.ts";
import { enableRowNavigation } from "#ui/keyboard/row-navigation.ts";
import { Panel } from "#ui/page/panel.tsx";
import { ProductThumbnail } from "#ui/product/product-thumbnail.tsx";
import { type RowElementProps, RowsInView } from "#ui/table/rows-in-view.tsx";
import { catchUpText, getEventBadge, storefrontEventDetail } from "./event-texts.ts";

/**
 * Passed as `maxRows` to both lists. In the list by day, headings are rows too and sit in the same
 * array as the events.
 */
const MAX_RENDERED_ROWS = 60;
const TIME_STYLE = "shrink-0 whitespace-nowrap text-ink-3 text-label";

/**
 * Keeps the order of `events` and adds no day headings. Rows don't name the seller, which suits a
 * list about one seller. Each event's `id` is its row key, so ids must be unique within the list.
 */
export const CompactEventList = ({ events }: { events: readonly StorefrontEvent[] }) => (
  <ol ref={enableRowNavigation} aria-label="Storefront changes">
    <RowsInView as="li" rows={events} rowKey={({ id }) => id} maxRows={MAX_RENDERED_ROWS}>
      {(event, rowProps) => (
        <li {...rowProps} className="grid gap-1 border-rule border-t py-2.5">
          <div className="flex flex-wrap items-center gap-1.5">
            <StorefrontEventKindBadge kind={event.kind} />
            <CatchUpBadge event={event} />
            <RelativeTime timestamp={event.occurred_at} className={`ml-auto ${TIME_STYLE}`} />
          </div>
          <EventSubject event={event} />
          <p className="text-ink-2 text-label">{storefrontEventDetail(event)}</p>
        </li>
      )}
    </RowsInView>
  </ol>
);

interface EventsByDayProps {
  events: readonly StorefrontEvent[];
  showSellerNames: boolean;
}

/**
 * The flattened list mixes headings and events. A row counts as a heading if it has an `items`
 * property, so an event must not get a property of that name, or it would be drawn as a heading.
 */
type EventListRow = StorefrontEvent | DayGroup<StorefrontEvent>;
const isDayGroup = (row: EventListRow): row is DayGroup<StorefrontEvent> => "items" in row;

/**
 * `showSellerNames` is for lists that mix several sellers. The count in the panel header is the
 * number of events, without the headings.
 */
export function EventsByDay({ events, showSellerNames }: EventsByDayProps) {
  const today = useToday();
  // Grouping depends on `today` as well as on the events, so the day groups are rebuilt when the
  // date changes while the page is open. Memoizing also keeps both arrays identical between other
  // renders.
  const { rows, headingIndexes } = useMemo(() => {
    const days = groupByDay(events, ({ occurred_at }) => occurred_at, today);
    // Each day goes directly before its own events. Two days with 2 and 3 events give 7 rows, with
    // the headings at indexes 0 and 3.
    const rows = days.flatMap((day): EventListRow[] => [day, ...day.items]);
    // `indexOf` compares by identity, which works because `rows` holds the same day objects. The
    // indexes go to `alwaysRender`, so that headings stay rendered even when their rows are out of
    // view.
    return { rows, headingIndexes: days.map((day) => rows.indexOf(day)) };
  }, [events, today]);

  return (
    <Panel
      flush
      title="Storefront changes"
      actions={
        <span className="text-ink-3 text-label">Last 30 days · {formatInteger(events.length)} changes</span>
      }
    >
      <ol ref={enableRowNavigation}>
        <RowsInView
          as="li"
          rows={rows}
          rowKey={(row) => (isDayGroup(row) ? row.key : row.id)}
          alwaysRender={headingIndexes}
          maxRows={MAX_RENDERED_ROWS}
        >
          {(row, rowProps) =>
            isDayGroup(row) ? (
              <DayHeading label={row.label} rowProps={rowProps} />
            ) : (
              <EventRow event={row} showSellerName={showSellerNames} rowProps={rowProps} />
            )
          }
        </RowsInView>
      </ol>
    </Panel>
  );
}

/**
 * A sticky heading moves away from its original position, so an empty list item marks that position. Each heading
 * covers the previous one.
 */
const DayHeading = ({ label, rowProps }: { label: string; rowProps: RowElementProps }) => (
  <>
    <li {...rowProps} aria-hidden="true" />
    <li className="top-(--app-header-h) z-1 mx-px border-rule border-t bg-panel px-panel py-2 sleek:sticky">
      <h3 className={LABEL_STYLE}>{label}</h3>
    </li>
  </>
);

/**
 * `rowProps` must reach the outer list item, since `RowsInView` supplies them for that element. An
 * event without an ASIN concerns the storefront as a whole, so it gets a store icon in place of a
 * product image.
 */
function EventRow({
  event,
  showSellerName,
  rowProps,
}: {
  event: StorefrontEvent;
  showSellerName: boolean;
  rowProps: RowElementProps;
}) {
  // The last line of text adapts to these two. The dot appears only between an ASIN and a seller
  // name. Without `competitor_id` there is nothing to link to, so the text is "Unknown seller";
  // with an id but no name, the link reads "Seller".
  const { asin, competitor_id } = event;
  return (
    <li {...rowProps} className="flex items-start gap-3 border-rule border-t px-panel py-2.5">
      <span className="mt-0.5 grid size-8 shrink-0 place-items-center rounded-tag bg-well">
        {asin ? (
          <ProductThumbnail src={event.image} />
        ) : (
          <Store aria-hidden="true" className="size-4 text-ink-3" />
        )}
      </span>
      <div className="grid min-w-0 flex-1 gap-0.5">
        <div className="flex min-w-0 items-center gap-2">
          <StorefrontEventKindBadge kind={event.kind} />
          <CatchUpBadge event={event} />
          <EventSubject event={event} />
        </div>
        <p className="text-ink-2 text-label">{storefrontEventDetail(event)}</p>
        <p className="text-ink-3 text-label">
          {asin && <span className="font-mono">{asin}</span>}
          {showSellerName && asin && " · "}
          {showSellerName &&
            (competitor_id ? (
              <Link
                href={trackedSellerLink(competitor_id)}
                className="font-medium text-ink-2 hover:underline"
              >
                {event.competitor_name || "Seller"}
              </Link>
            ) : (
              "Unknown seller"
            ))}
        </p>
      </div>
      <RelativeTime timestamp={event.occurred_at} className={TIME_STYLE} />
    </li>
  );
}

/**
 * A kind without an entry in the badge table still gets a badge, labelled with the raw kind.
 */
function StorefrontEventKindBadge({ kind }: Pick<StorefrontEvent, "kind">) {
  const { label, variant } = getEventBadge(kind);
  return <Badge variant={variant}>{label}</Badge>;
}

/**
 * Renders nothing unless the event was found when tracking started, because `catchUpText` returns
 * null for the others. The explanation is in both `title` and `aria-label`, so it doesn't depend
 * on hovering.
 */
function CatchUpBadge({ event }: { event: StorefrontEvent }) {
  const text = catchUpText(event);
  return (
    text && (
      <Badge variant="outline" role="note" title={text} aria-label={`Newly added seller: ${text}`}>
        Newly added seller
      </Badge>
    )
  );
}

/**
 * Falls back from the title to the ASIN, also when the title is empty. The link can be truncated,
 * so the full title is repeated in its tooltip; a null title becomes undefined to leave the
 * attribute out.
 */
const EventSubject = ({ event: { asin, title } }: { event: StorefrontEvent }) =>
  asin ? (
    <Link
      href={getKeepaProductLink(asin)}
      title={title ?? undefined}
      className="min-w-0 truncate font-medium text-copy text-ink hover:underline"
    >
      {title || asin}
    </Link>
  ) : (
    <span className="font-medium text-copy text-ink">Whole storefront</span>
  );
