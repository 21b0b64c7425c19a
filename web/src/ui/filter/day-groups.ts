import { formatDate, parseServerTime } from "#shared/format.ts";
import { parseCalendarDay, toCalendarDay } from "./date-range.ts";

export interface DayGroup<Item> {
  key: string;
  label: string;
  items: Item[];
}

/** Returns the local day of a timestamp, or of a date without a time. */
function getCalendarDay(timestamp: string): string | null {
  const date = parseCalendarDay(timestamp) ?? new Date(parseServerTime(timestamp));
  return Number.isNaN(date.getTime()) ? null : toCalendarDay(date);
}

/**
 * Groups a list by day, with headings such as "Today". The list must be sorted by time, or a day can appear more than
 * once.
 */
export function groupByDay<Item>(
  items: readonly Item[],
  getTime: (item: Item) => string | null | undefined,
  now = new Date(),
  formatOlder: (day: string) => string | null = formatDate,
): DayGroup<Item>[] {
  const today = toCalendarDay(now);
  const yesterday = toCalendarDay(new Date(now.getFullYear(), now.getMonth(), now.getDate() - 1));
  const formatLabel = (day: string | null) => {
    if (day === today) return "Today";
    if (day === yesterday) return "Yesterday";
    return (day && formatOlder(day)) ?? "Unknown date";
  };

  const groups: DayGroup<Item>[] = [];
  for (const item of items) {
    const label = formatLabel(getCalendarDay(getTime(item) ?? ""));
    const lastGroup = groups.at(-1);
    if (lastGroup?.label === label) lastGroup.items.push(item);
    else groups.push({ key: `${label}-${groups.length}`, label, items: [item] });
  }
  return groups;
}
