/*
 * Shows the notification groups as tabs with their counts, summed over the summaries it receives.
 * The component keeps no state: a click or an arrow key reports the new group through onSelect,
 * and the parent passes it back as the selected one. Just the selected tab is a Tab stop; arrow
 * keys reach the others.
 */
import type { KeyboardEvent } from "react";
import type { NotificationSummary } from "#core/api/records/notifications.ts";
import { formatInteger } from "#shared/format.ts";
import { ARROW_STEPS } from "#ui/keyboard/focus.ts";
import { NOTIFICATION_GROUPS, type NotificationGroup, sumCounts } from "../feed/feed.ts";

interface GroupTabsProps {
  selected: NotificationGroup;
  summaries: readonly NotificationSummary[];
  /**
   * Must equal the id of the tab panel, because each tab points to it with aria-controls.
   */
  panelId: string;
  onSelect: (group: NotificationGroup) => void;
}

/** The tabs are in a column next to the list, or in a row above it on a narrow page, so all four arrow keys work. */
export function GroupTabs({ selected, summaries, panelId, onSelect }: GroupTabsProps) {
  function onArrowKey(event: KeyboardEvent<HTMLElement>): void {
    const direction = ARROW_STEPS[event.key];
    if (!direction) return;
    event.preventDefault();
    const { length } = NOTIFICATION_GROUPS;
    // Adding the length before the remainder keeps the index from going negative. With 5 groups, a
    // step of -1 from the first gives (0 - 1 + 5) % 5 = 4, the last.
    const next = (NOTIFICATION_GROUPS.findIndex(({ key }) => key === selected) + direction + length) % length;
    onSelect(NOTIFICATION_GROUPS[next]!.key);
    // The buttons are in the order of NOTIFICATION_GROUPS, so the same index finds the tab.
    event.currentTarget.querySelectorAll("button")[next]?.focus();
  }

  return (
    <div
      role="tablist"
      aria-label="Notification types"
      aria-orientation="vertical"
      className="-m-1 flex gap-px overflow-x-auto p-1 @3xl/main:flex-col"
      onKeyDown={onArrowKey}
    >
      {NOTIFICATION_GROUPS.map(({ key, label }) => {
        // Missing counts become 0, and a 0 isn't displayed.
        const { unread = 0, total = 0 } = sumCounts(summaries, key) ?? {};
        return (
          <button
            key={key}
            type="button"
            role="tab"
            aria-selected={key === selected}
            aria-controls={panelId}
            tabIndex={key === selected ? 0 : -1}
            className="relative grid min-h-11 shrink-0 content-center whitespace-nowrap rounded-ctl px-2.5 py-1 @3xl/main:min-h-13 text-left text-control text-ink-2 transition-colors hover:bg-hover hover:text-ink aria-selected:bg-tab-on aria-selected:font-medium aria-selected:text-ink aria-selected:shadow-control"
            onClick={() => onSelect(key)}
          >
            {label}{" "}
            <span className="font-normal text-ink-3 text-label tabular-nums">
              {unread > 0 && (
                <>
                  <span aria-hidden="true">
                    <span className="text-accent-text">{formatInteger(unread)} new</span> ·{" "}
                  </span>
                  <span className="sr-only">{formatInteger(unread)} unread, </span>
                </>
              )}
              {total > 0 && formatInteger(total)}
            </span>
          </button>
        );
      })}
    </div>
  );
}
