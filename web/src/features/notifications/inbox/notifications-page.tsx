/*
 * Builds the notifications page: header, group tabs, and a panel with the list and its pager.
 * Group and page number live in the URL, the all/unread choice in local state, and together they
 * select what the feed hook returns. The tabs, counts, notices and list read from that one feed.
 * Changing the group or the filter goes back to page 1, since the old page number belongs to
 * another selection.
 */
import { CheckCheck, Settings2 } from "lucide-react";
import { useId, useState } from "react";
import { formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { SegmentedFilter } from "#ui/filter/segmented-filter.tsx";
import { type UrlFormat, useUrlState } from "#ui/hooks/use-url-state.ts";
import { PageHeader } from "#ui/page/page-header.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { StickyColumn } from "#ui/page/sticky-column.tsx";
import { PartialDataNotice } from "#ui/status/states.tsx";
import { Pager } from "#ui/table/pager.tsx";
import { type FeedFilter, formatPlanes, NOTIFICATION_GROUPS, type NotificationGroup } from "../feed/feed.ts";
import { useMarkAllRead } from "../feed/use-mark-all-read.ts";
import { type NotificationFeed, useNotificationFeed } from "../feed/use-notification-feed.ts";
import { GroupTabs } from "./group-tabs.tsx";
import { NotificationList } from "./notification-list.tsx";

/**
 * Falls back to the first group for a missing or unknown key, so a mistyped address still opens a
 * list.
 */
const getGroup = (key: string | null) =>
  NOTIFICATION_GROUPS.find((group) => group.key === key) ?? NOTIFICATION_GROUPS[0];

type InboxPosition = { group: NotificationGroup; page: number };

const INBOX_URL_STATE: UrlFormat<InboxPosition> = {
  // A page of "4" gives 4, while "abc" parses to NaN and "0" to 0, which both become 1, and "-3"
  // is raised to 1.
  read: (query) => ({
    group: getGroup(query.get("tab")).key,
    page: Math.max(1, Number.parseInt(query.get("page") ?? "", 10) || 1),
  }),
  // Default values are written as false, which keeps them out of the address: page 1 of all groups
  // adds no parameters.
  write: ({ group, page }) => ({ tab: group !== "all" && group, page: page > 1 && page }),
};

const SHOW_OPTIONS = [
  { value: "all", label: "All" },
  { value: "unread", label: "Unread" },
] as const;

export const NotificationsPage = () => (
  <>
    <PageHeader
      title="Notifications"
      description="Everything Zanquill has told you, newest first."
      about="Sourcing, sellers you track, price and stock alerts, and account notices, from your Amazon account and Keepa together. Press j and k to move through the feed, e to mark one read, x for its details and Enter to open it."
      secondaryActions={
        <LinkButton href="/settings/notifications" variant="ghost">
          <Settings2 aria-hidden="true" />
          Email & pop-up settings
        </LinkButton>
      }
    />
    <NotificationInbox />
  </>
);

/**
 * Returns null when the count is unknown or the feed has an error. "All caught up" needs both
 * planes to have loaded, because a count of 0 says nothing of a failed one.
 */
function describeUnreadCount({ unreadCount, failedPlanes, error }: NotificationFeed): string | null {
  if (unreadCount === null || error) return null;
  if (unreadCount > 0) return `${formatInteger(unreadCount)} unread`;
  return failedPlanes.length === 0 ? "All caught up" : null;
}

/**
 * A from of 0 means there are no rows to number. Without a total the range stands alone, as in
 * "26–50"; with one it reads "26–50 of 120".
 */
function describeRange({ isFilling, from, to, total }: NotificationFeed): string | null {
  if (isFilling) return "Loading older notifications…";
  if (from === 0) return null;
  return total === undefined ? `${from}–${to}` : `${from}–${to} of ${formatInteger(total)}`;
}

function NotificationInbox() {
  const [{ group, page }, setPosition] = useUrlState<InboxPosition>(
    { group: "all", page: 1 },
    INBOX_URL_STATE,
  );
  const [show, setShow] = useState<FeedFilter["show"]>("all");
  const feed = useNotificationFeed({ show, group }, page);
  const markAllRead = useMarkAllRead();
  const panelId = useId();
  const { unreadCount, failedPlanes } = feed;

  function changeFilter(next: FeedFilter["show"]): void {
    // Choosing the current option again must not throw the user back to page 1.
    if (next === show) return;
    setShow(next);
    // Sets just the page; the group stays as it is.
    setPosition({ page: 1 });
  }

  // The pager counts from 0, while the feed and the URL count from 1: page 4 goes in as 3, and an
  // index of 4 comes back as page 5. Marking all as read stays disabled while the count is unknown
  // or 0, and while a write is pending. The tabs and the panel must get the same panelId, or
  // aria-controls would point to nothing.
  return (
    <div
      data-scroll-anchor=""
      className="grid grid-cols-1 items-start gap-4 @3xl/main:grid-cols-[13.5rem_minmax(0,1fr)]"
    >
      <StickyColumn className="@max-3xl/main:static">
        <GroupTabs
          selected={group}
          summaries={feed.summaries}
          panelId={panelId}
          onSelect={(next) => setPosition({ group: next, page: 1 })}
        />
      </StickyColumn>
      <Panel
        id={panelId}
        role="tabpanel"
        title={group === "all" ? "All notifications" : getGroup(group).label}
        description={
          <span aria-live="polite" className="inline-block min-h-lh">
            {describeUnreadCount(feed)}
          </span>
        }
        actions={
          <>
            <SegmentedFilter label="Show" items={SHOW_OPTIONS} value={show} onChange={changeFilter} />
            <Button
              type="button"
              variant="ghost"
              size="sm"
              disabled={!unreadCount || markAllRead.pending}
              onClick={() => markAllRead.run()}
            >
              <CheckCheck aria-hidden="true" />
              Mark all read
            </Button>
          </>
        }
        flush
      >
        {failedPlanes.length > 0 && (
          <PartialDataNotice className="mx-panel mb-3" onRetry={feed.retryFailed}>
            {formatPlanes(failedPlanes)} notifications couldn't be loaded, so they're missing below.
          </PartialDataNotice>
        )}
        <NotificationList feed={feed} show={show} />
        {feed.pages > 1 && !feed.error && (
          <Pager
            label="Notification pages"
            page={feed.page - 1}
            pages={feed.pages}
            hasNext={feed.page < feed.pages}
            onPage={(next) => setPosition({ page: next + 1 })}
            className="border-rule border-t px-panel py-2.5"
          >
            {describeRange(feed)}
          </Pager>
        )}
      </Panel>
    </div>
  );
}
