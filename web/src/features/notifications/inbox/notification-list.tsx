/*
 * Draws the current page of the feed under day headings and connects clicks and keys to the same
 * actions. The rows arrive already chosen by the feed; this component adds seller names, groups
 * them by day and tracks which are expanded. The keyboard hook answers with row indexes, which are
 * looked up in the same rows array. Opening a link also marks its notification as read.
 */
import { useState } from "react";
import { useAppNavigate } from "#core/page/router-hooks.ts";
import { KEY_CAP_STYLE } from "#frame/keyboard/key-combo.tsx";
import { TextLink } from "#ui/controls/text-link.tsx";
import { LABEL_STYLE } from "#ui/display/text-styles.ts";
import { useToday } from "#ui/hooks/use-age.ts";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { EmptyState, ErrorState } from "#ui/status/states.tsx";
import { type FeedFilter, type FeedItem, getItemKey } from "../feed/feed.ts";
import type { NotificationFeed } from "../feed/use-notification-feed.ts";
import { useSetRead } from "../use-set-read.ts";
import { groupNotificationsByDay, safeNotificationLink } from "./notification-facts.ts";
import { NotificationRow } from "./notification-row.tsx";
import { useFeedKeyboard } from "./use-feed-keyboard.ts";
import { useSellerNaming } from "./use-seller-naming.ts";

/** The page's notifications by day, or else a loading, error or empty state. */
export function NotificationList({ feed, show }: { feed: NotificationFeed; show: FeedFilter["show"] }) {
  const { rows } = feed;
  const navigate = useAppNavigate();
  const addSellerNames = useSellerNaming(rows);
  const setRead = useSetRead();
  const today = useToday();
  // Holds keys instead of indexes, so that a row stays expanded when newer ones push it down.
  const [expandedKeys, setExpandedKeys] = useState<readonly string[]>([]);

  // A missing read_at means unread, so the new state is the opposite of the current one.
  const toggleRead = ({ id, plane, read_at }: FeedItem) => setRead.run({ id, plane, read: !read_at });
  // Opening must not toggle an item that is already read, because that would make it unread again.
  function markAsRead(item: FeedItem): void {
    if (!item.read_at) toggleRead(item);
  }
  const toggleDetails = (key: string) =>
    setExpandedKeys((keys) => (keys.includes(key) ? keys.filter((it) => it !== key) : [...keys, key]));
  // The order of these keys must match rows, since the callbacks get an index into it.
  const { listProps, getRowProps } = useFeedKeyboard(rows.map(getItemKey), {
    removesMarkedRows: show === "unread",
    onToggleRead: (index) => toggleRead(rows[index]!),
    onExpand: (index) => toggleDetails(getItemKey(rows[index]!)),
    onOpen(index) {
      const link = safeNotificationLink(rows[index]!.link);
      // Without a usable link the key does nothing, and the item keeps its read state.
      if (!link) return;
      markAsRead(rows[index]!);
      navigate(link);
    },
  });

  // While older notifications are being filled in, the skeleton appears just if there are no rows
  // yet, so rows already there stay visible. The order of the checks matters: the error comes
  // before the empty state, so a failure isn't presented as an empty inbox.
  if (feed.isLoading || (rows.length === 0 && feed.isFilling)) return <TableSkeleton rows={6} />;
  if (feed.error)
    return <ErrorState dataName="your notifications" error={feed.error} onRetry={feed.retryFailed} />;
  if (feed.isEmpty)
    return show === "unread" ? (
      <EmptyState title="No unread notifications">
        {feed.failedPlanes.length === 0 && "You're all caught up."}
      </EmptyState>
    ) : (
      <NoNotifications />
    );
  return (
    <>
      <div {...listProps}>
        {groupNotificationsByDay(rows, today).map(({ key, label, items }) => (
          <section key={key} aria-label={label}>
            <h3 className={`${LABEL_STYLE} border-rule border-t bg-band px-panel py-1.5`}>{label}</h3>
            <ul>
              {items.map((item) => (
                <NotificationRow
                  key={getItemKey(item)}
                  item={item}
                  namedNotification={addSellerNames(item)}
                  isExpanded={expandedKeys.includes(getItemKey(item))}
                  isMarking={setRead.pending}
                  onExpand={() => toggleDetails(getItemKey(item))}
                  onToggleRead={() => toggleRead(item)}
                  onOpenLink={() => markAsRead(item)}
                  {...getRowProps(getItemKey(item))}
                />
              ))}
            </ul>
          </section>
        ))}
      </div>
      <p className="border-rule border-t px-panel py-2.5 text-ink-3 text-label">
        <Key>j</Key>/<Key>k</Key> move · <Key>e</Key> mark read · <Key>x</Key> details · <Key>Enter</Key> open
      </p>
    </>
  );
}

const Key = ({ children }: { children: string }) => <kbd className={KEY_CAP_STYLE}>{children}</kbd>;

const NoNotifications = () => (
  <EmptyState title="No notifications">
    When an alert rule fires, stock runs low or a new lead is found, it shows up here. Set up your first rule
    on the <TextLink href="/alerts">Alert rules</TextLink> page, and choose what also reaches you by email in{" "}
    <TextLink href="/settings/notifications">notification settings</TextLink>.
  </EmptyState>
);
