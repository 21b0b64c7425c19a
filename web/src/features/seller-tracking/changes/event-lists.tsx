import { Store } from "lucide-react";
import { useMemo } from "react";
import type { StorefrontEvent } from "#core/api/records/seller-tracking.ts";
import { keepaProductLink, trackedSellerLink } from "#frame/navigation/page-links.ts";
import { formatInteger } from "#shared/format.ts";
import { Link } from "#ui/controls/link.tsx";
import { Badge } from "#ui/display/badge.tsx";
import { RelativeTime } from "#ui/display/relative-time.tsx";
import { LABEL_STYLE } from "#ui/display/text-styles.ts";
import { groupByDay } from "#ui/filter/day-groups.ts";
import { useToday } from "#ui/hooks/use-age.ts";
import { steppedRows } from "#ui/keyboard/stepped-rows.ts";
import { Panel } from "#ui/page/panel.tsx";
import { ProductThumbnail } from "#ui/product/product-thumbnail.tsx";
import { type RowMarks, RowsInView } from "#ui/table/rows-in-view.tsx";
import { catchUpText, eventKindOf, storefrontEventDetail } from "./event-words.ts";

const MOST_DRAWN = 60;
const TIME = "shrink-0 whitespace-nowrap text-ink-3 text-label";

export const CompactEventList = ({ events }: { events: readonly StorefrontEvent[] }) => (
  <ol ref={steppedRows} aria-label="Storefront changes">
    <RowsInView as="li" rows={events} rowKey={({ id }) => id} most={MOST_DRAWN}>
      {(event, marks) => (
        <li {...marks} className="grid gap-1 border-rule border-t py-2.5">
          <div className="flex flex-wrap items-center gap-1.5">
            <StorefrontEventKindBadge kind={event.kind} />
            <CatchUpBadge event={event} />
            <RelativeTime at={event.occurred_at} className={`ml-auto ${TIME}`} />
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
  namesSellers: boolean;
}

export function EventsByDay({ events, namesSellers }: EventsByDayProps) {
  const today = useToday();
  const { rows, headings } = useMemo(() => {
    const days = groupByDay(events, ({ occurred_at }) => occurred_at, today);
    const rows = days.flatMap((day) => [day, ...day.items]);
    return { rows, headings: rows.flatMap((row, index) => ("items" in row ? index : [])) };
  }, [events, today]);

  return (
    <Panel
      flush
      title="Storefront changes"
      actions={
        <span className="text-ink-3 text-label">Last 30 days · {formatInteger(events.length)} changes</span>
      }
    >
      <ol ref={steppedRows}>
        <RowsInView
          as="li"
          rows={rows}
          rowKey={(row) => ("items" in row ? row.key : row.id)}
          keep={headings}
          most={MOST_DRAWN}
        >
          {(row, marks) =>
            "items" in row ? (
              <DayHeading label={row.label} marks={marks} />
            ) : (
              <EventRow event={row} namesSeller={namesSellers} marks={marks} />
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
const DayHeading = ({ label, marks }: { label: string; marks: RowMarks }) => (
  <>
    <li {...marks} aria-hidden="true" />
    <li className="top-(--app-header-h) z-1 mx-px border-rule border-t bg-panel px-panel py-2 sleek:sticky">
      <h3 className={LABEL_STYLE}>{label}</h3>
    </li>
  </>
);

function EventRow({
  event,
  namesSeller,
  marks,
}: {
  event: StorefrontEvent;
  namesSeller: boolean;
  marks: RowMarks;
}) {
  const { asin, competitor_id } = event;
  return (
    <li {...marks} className="flex items-start gap-3 border-rule border-t px-panel py-2.5">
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
          {namesSeller && asin && " · "}
          {namesSeller &&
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
      <RelativeTime at={event.occurred_at} className={TIME} />
    </li>
  );
}

function StorefrontEventKindBadge({ kind }: Pick<StorefrontEvent, "kind">) {
  const { label, variant } = eventKindOf(kind);
  return <Badge variant={variant}>{label}</Badge>;
}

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

const EventSubject = ({ event: { asin, title } }: { event: StorefrontEvent }) =>
  asin ? (
    <Link
      href={keepaProductLink(asin)}
      title={title ?? undefined}
      className="min-w-0 truncate font-medium text-copy text-ink hover:underline"
    >
      {title || asin}
    </Link>
  ) : (
    <span className="font-medium text-copy text-ink">Whole storefront</span>
  );
