/*
 * Renders one notification as a list item, with a row menu offering the same open and mark actions
 * as its buttons. It holds no state: read state comes from the item, expansion and the pending
 * flag from the parent, and the user's actions go back through callbacks. Title and body come from
 * the named notification, while the link, category, time and sample flag come from the item.
 */
import { ArrowRight, ChevronDown, FlaskConical, Mail, MailOpen } from "lucide-react";
import type { ComponentProps } from "react";
import { formatDateTime } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";
import { Age } from "#ui/display/relative-time.tsx";
import { RowActions } from "#ui/table/row-actions.tsx";
import type { FeedItem } from "../feed/feed.ts";
import type { NamedNotification } from "../seller-naming.ts";
import { getCategory, isSample, safeNotificationLink } from "./notification-facts.ts";

/**
 * Extends the props of li so that the list can pass on what the keyboard hook returns for a row:
 * its marker attribute, tabIndex and focus handlers.
 */
interface NotificationRowProps extends ComponentProps<"li"> {
  item: FeedItem;
  /**
   * Supplies the displayed title and body, which may differ from those of item.
   */
  namedNotification: NamedNotification;
  isExpanded: boolean;
  /** Whether a notification is being marked as read or unread. */
  isMarking: boolean;
  onExpand: () => void;
  /**
   * Reverses the current state, so a read notification becomes unread.
   */
  onToggleRead: () => void;
  /** Called when the user opens its link. */
  onOpenLink: () => void;
}

export function NotificationRow({
  item,
  namedNotification,
  isExpanded,
  isMarking,
  onExpand,
  onToggleRead,
  onOpenLink,
  ...attributes
}: NotificationRowProps) {
  const { title, body, sellerId } = namedNotification;
  const { label, Icon } = getCategory(item.category);
  // Null here removes both the Open button and the menu entry.
  const link = safeNotificationLink(item.link);
  const isUnread = !item.read_at;
  const dangerStyle = item.category === "security" ? "text-negative" : "";
  // Names what a press will do, not the state now: an unread row offers "Mark as read".
  const markLabel = isUnread ? "Mark as read" : "Mark as unread";
  const detailsLabel = isExpanded ? "Hide details" : "Show details";
  // If there is no formatted time, undefined leaves the title attribute out.
  const time = formatDateTime(item.created_at) ?? undefined;
  // The row's buttons share its tabIndex. It is 0 in the active row and -1 in the others, so Tab
  // visits the buttons of one row instead of those of the whole page.
  const { tabIndex } = attributes;
  // The attributes are spread last onto the li, so a className among them would replace the one
  // here. For a read row data-unread is left out entirely, since false would be written as the
  // text "false" and still count as present. A collapsed body is cut to one line, and the details
  // button is there just for a notification with a body.
  return (
    <RowActions
      actions={{
        heading: title,
        menu: [
          link && { label: "Open", href: link, onSelect: onOpenLink },
          { label: markLabel, onSelect: onToggleRead },
        ],
      }}
    >
      <li
        data-unread={isUnread || undefined}
        className="flex scroll-mt-28 scroll-mb-12 items-start gap-3 border-rule border-t px-panel py-2.5 -outline-offset-2 hover:bg-row-hover"
        {...attributes}
      >
        <span
          aria-hidden="true"
          className="relative mt-0.5 grid size-7 shrink-0 place-items-center rounded-ctl bg-well text-ink-3"
        >
          <Icon className={`size-4 ${dangerStyle}`} />
          {isUnread && (
            <span className="absolute -top-0.5 -left-0.5 size-2 rounded-pill bg-accent ring-2 ring-panel forced-colors:bg-[Highlight]" />
          )}
        </span>
        <div className="min-w-0 flex-1">
          <p className={`wrap-anywhere text-copy ${isUnread ? "font-medium text-ink" : "text-ink-2"}`}>
            {isUnread && <span className="sr-only">Unread: </span>}
            {title}
          </p>
          {body && (
            <p
              className={`wrap-anywhere whitespace-pre-line text-copy ${isUnread ? "text-ink-2" : "text-ink-3"} ${isExpanded ? "" : "line-clamp-1"}`}
            >
              {body}
            </p>
          )}
          <p className="mt-0.5 flex flex-wrap gap-x-3 text-ink-3 text-label">
            <span className={dangerStyle}>{label}</span>
            {sellerId && <span>Seller ID {sellerId}</span>}
            {isSample(item) && (
              <span className="flex items-center gap-1">
                <FlaskConical aria-hidden="true" className="size-3" />
                Sample
              </span>
            )}
            <time dateTime={item.created_at} title={time}>
              {isExpanded ? time : <Age timestamp={item.created_at} />}
            </time>
          </p>
        </div>
        <div className="flex shrink-0 items-center gap-0.5">
          {link && (
            <Button asChild variant="ghost" size="sm">
              <Link href={link} aria-label={`Open: ${title}`} tabIndex={tabIndex} onClick={onOpenLink}>
                Open
                <ArrowRight aria-hidden="true" />
              </Link>
            </Button>
          )}
          {body && (
            <Button
              type="button"
              variant="ghost"
              size="icon-sm"
              className="aria-expanded:not-hover:bg-transparent"
              tabIndex={tabIndex}
              aria-label={`${detailsLabel}: ${title}`}
              aria-expanded={isExpanded}
              title={`${detailsLabel} (x)`}
              onClick={onExpand}
            >
              <ChevronDown aria-hidden="true" className={isExpanded ? "rotate-180" : undefined} />
            </Button>
          )}
          <Button
            type="button"
            variant="ghost"
            size="icon-sm"
            className="disabled:opacity-100"
            tabIndex={tabIndex}
            aria-label={`${markLabel}: ${title}`}
            title={`${markLabel} (e)`}
            disabled={isMarking}
            onClick={onToggleRead}
          >
            {isUnread ? <MailOpen aria-hidden="true" /> : <Mail aria-hidden="true" />}
          </Button>
        </div>
      </li>
    </RowActions>
  );
}
