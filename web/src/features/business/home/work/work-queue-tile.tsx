/*
 * Shows the work that waits for the user beside the three latest alerts. Each entry of WORK_ITEMS
 * reads its own count from the dashboard, and those with a count become rows that link to the page
 * for that work. The two halves load separately: the rows wait for the leads query, and the alerts
 * for their own. Opening an unread alert also marks it as read, but only if its link leads to a
 * page of the app.
 */
import { ArrowRight } from "lucide-react";
import { isAppPath } from "#core/api/safe-redirect.ts";
import { addSellerNames } from "#features/notifications/seller-naming.ts";
import { useSetRead } from "#features/notifications/use-set-read.ts";
import { formatInteger } from "#shared/format.ts";
import { buttonVariants } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";
import { StatusText, TONE_TEXT_CLASS, type Tone } from "#ui/display/tone.tsx";
import { useAge } from "#ui/hooks/use-age.ts";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { QueryContent } from "#ui/status/query-content.tsx";
import type { HomeAlert, HomeDashboardData } from "../data/use-home-dashboard-data.ts";
import { HomeEmptyNote, HomeTile, RowLink, type TileProps, TileSection } from "../tile-kit.tsx";

interface WorkItem {
  /**
   * Must be unique, because it's the row's React key. It's also part of the row's test id.
   */
  id: string;
  /** Returns null or undefined while the count is unknown. */
  getCount(dashboard: HomeDashboardData): number | null | undefined;
  /** The title for a count of one, and for any other count. */
  titles: { one: string; other: string };
  /**
   * Shown under the title, and read out as part of the link's accessible name.
   */
  body: string;
  href: string;
  /**
   * Looks like a button but is only text, because the whole row is the link.
   */
  cta: string;
  /**
   * Colours the count only.
   */
  tone: Tone;
}

/**
 * The rows appear in this order. To add a kind of work, add an entry here: the tile and the list
 * need no change.
 */
const WORK_ITEMS: WorkItem[] = [
  {
    id: "ready",
    // Undefined while there is no pipeline, which leaves the row out instead of showing a zero.
    getCount: ({ pipeline }) => pipeline?.ready,
    titles: { one: "lead ready to buy", other: "leads ready to buy" },
    body: "Approved leads you haven't bought yet.",
    href: "/leads?status=approved",
    cta: "Review",
    tone: "pass",
  },
  {
    id: "approval",
    getCount: ({ pipeline }) => pipeline?.approval,
    titles: { one: "needs approval first", other: "need approval first" },
    body: "Leads you'd have to get ungated for before buying.",
    href: "/leads?status=needs_approval",
    cta: "See them",
    tone: "warn",
  },
  {
    id: "stock",
    // This count doesn't come from the leads, so the row can join the list after the others, once
    // the figure has a value.
    getCount: ({ getFigure }) => getFigure("reorder_now").value,
    titles: { one: "SKU to reorder now", other: "SKUs to reorder now" },
    body: "Reorder before you lose sales.",
    href: "/inventory/restock",
    cta: "Restock",
    tone: "fail",
  },
  {
    id: "alerts",
    getCount: ({ unreadCount }) => unreadCount,
    titles: { one: "unread alert", other: "unread alerts" },
    body: "Prices, stock and sellers you watch.",
    href: "/notifications",
    cta: "Open",
    tone: "warn",
  },
];

export function WorkQueueTile({ dashboard, className }: TileProps) {
  const { unreadCount, queries } = dashboard;
  const { leads, alerts } = queries;
  // Filters and converts in one pass: an empty array drops the item, and an object becomes one
  // row. With 1 lead ready, 0 to approve, 4 SKUs to reorder and an unknown number of alerts, two
  // rows remain.
  const rows = WORK_ITEMS.flatMap((item) => {
    const count = item.getCount(dashboard);
    // Leaves out 0, null and undefined alike.
    if (!count) return [];
    // The title must be chosen from the number itself, before the next line turns the count into
    // text.
    const title = count === 1 ? item.titles.one : item.titles.other;
    return { ...item, count: formatInteger(count), title };
  });
  // The context counts kinds of work, not single leads or alerts: 12 leads to buy and 3 unread
  // alerts are "2 waiting". It stays blank until the leads have loaded. The note above the alerts
  // is left out while the unread count is null, and says "Nothing unread" only for a real 0.
  return (
    <HomeTile
      tier="plain"
      title="What needs you"
      context={leads.data && (rows.length > 0 ? `${rows.length} waiting` : "All clear")}
      description="Leads to buy or approve, stock to reorder, the latest alerts."
      link={{ href: "/notifications", label: "All alerts" }}
      className={className}
    >
      <div className="grid items-start gap-x-10 gap-y-3 @2xl:grid-cols-2 @2xl:*:last:border-0 @2xl:*:last:pt-0">
        <div data-testid="action-queue">
          <QueryContent query={leads} dataName="your leads" loading={<TableSkeleton rows={3} />}>
            {() =>
              rows.length === 0 ? (
                <HomeEmptyNote title="Nothing needs you right now">
                  Leads to buy, approvals, low stock and new alerts show up here as they happen.
                </HomeEmptyNote>
              ) : (
                <WorkQueueList rows={rows} />
              )
            }
          </QueryContent>
        </div>
        <TileSection
          title="Latest alerts"
          headingNote={
            unreadCount !== null &&
            (unreadCount > 0 ? `${formatInteger(unreadCount)} unread` : "Nothing unread")
          }
        >
          <QueryContent query={alerts} dataName="your alerts" loading={<TableSkeleton rows={2} />}>
            {(latestAlerts) =>
              latestAlerts.length === 0 ? (
                <p className="text-ink-2">
                  No alerts yet. Price drops, stock changes and new sellers on the products you watch land
                  here.{" "}
                  <Link href="/watchlists" className={buttonVariants({ variant: "link" })}>
                    Watch a product
                  </Link>
                </p>
              ) : (
                <ul aria-label="Latest alerts">
                  {latestAlerts.slice(0, 3).map((alert) => (
                    <LatestAlertRow key={alert.id} alert={alert} />
                  ))}
                </ul>
              )
            }
          </QueryContent>
        </TileSection>
      </div>
    </HomeTile>
  );
}

/**
 * A row as it's drawn: getCount has been called by now, so its formatted result and the matching
 * title take its place.
 */
type WorkRow = Omit<WorkItem, "getCount"> & { count: string | null; title: string };

/**
 * Each item and its link span all three columns and reuse them through subgrid, so counts, texts
 * and buttons line up across the rows. The accessible name joins the parts, as in "3 leads ready
 * to buy: Approved leads you haven't bought yet. Review".
 */
const WorkQueueList = ({ rows }: { rows: readonly WorkRow[] }) => (
  <ol aria-label="Waiting on you" className="-mt-1.5 grid grid-cols-[auto_minmax(0,1fr)_auto]">
    {rows.map(({ id, count, title, body, href, cta, tone }) => (
      <li key={id} className="col-span-full grid grid-cols-subgrid">
        <RowLink
          href={href}
          data-testid={`queue-${id}`}
          name={`${count} ${title}: ${body} ${cta}`}
          className="col-span-full grid grid-cols-subgrid py-2"
        >
          <span className={`text-right font-semibold text-headline tracking-tight ${TONE_TEXT_CLASS[tone]}`}>
            {count}
          </span>
          <span>
            <span className="block font-medium">{title}</span>
            <span className="line-clamp-2 text-ink-3 text-meta">{body}</span>
          </span>
          <span className={buttonVariants({ size: "xs", className: "justify-between" })}>
            {cta}
            <ArrowRight aria-hidden="true" className="text-ink-3" />
          </span>
        </RowLink>
      </li>
    ))}
  </ol>
);

/**
 * A severity without an entry gets no badge, and the link's accessible name calls it "Info".
 */
const ALERT_SEVERITY_BADGES = new Map<string, { label: string; tone: Tone }>([
  ["critical", { label: "Critical", tone: "fail" }],
  ["warning", { label: "Warning", tone: "warn" }],
]);

interface AlertTexts {
  severity: string;
  title: string;
  body: string | null | undefined;
  age: string | null;
  isUnread: boolean;
}

/** Creates the accessible name of an alert's link. */
function describeAlert({ severity, title, body, age, isUnread }: AlertTexts): string {
  // For a severity of "Warning", unread, with the title "Low stock", the body "3 left" and the age
  // "2h ago", the result is "Warning, unread: Low stock. 3 left, 2h ago". A missing or empty body
  // or age is left out together with its punctuation.
  const status = isUnread ? `${severity}, unread` : severity;
  const text = body ? `${title}. ${body}` : title;
  return age ? `${status}: ${text}, ${age}` : `${status}: ${text}`;
}

function LatestAlertRow({ alert }: { alert: HomeAlert }) {
  const { id, plane, severity, read_at, link, created_at } = alert;
  const setRead = useSetRead();
  // Decides both where the row leads and whether a click marks the alert as read. Without a link
  // inside the app, the row opens the notifications page and the alert stays unread.
  const hasAppLink = isAppPath(link);
  // The title and body must come from this result, not from the alert, or the row would lack the
  // seller names.
  const { title, body } = addSellerNames(alert);
  // A missing severity counts as "info", which has no entry in the map and so no badge.
  const badge = ALERT_SEVERITY_BADGES.get(severity ?? "info");
  const age = useAge(created_at);
  // The click handler skips alerts that already have a read_at, so opening one again writes
  // nothing.
  return (
    <li>
      <RowLink
        href={hasAppLink ? link : "/notifications"}
        onClick={() => hasAppLink && !read_at && setRead.run({ id, plane, read: true })}
        name={describeAlert({
          severity: badge?.label ?? "Info",
          title,
          body,
          age,
          isUnread: !read_at,
        })}
      >
        <span className="min-w-0 flex-1">
          <span title={title} className={`block truncate ${read_at ? "text-ink-2" : "font-medium"}`}>
            {title}
          </span>
          <span className="block truncate text-ink-3 text-meta">{body}</span>
        </span>
        <span className="grid shrink-0 justify-items-end gap-0.5 self-end text-ink-3 text-meta">
          {badge && <StatusText tone={badge.tone}>{badge.label}</StatusText>}
          {age}
        </span>
      </RowLink>
    </li>
  );
}
