import { formatDate, parseServerTime } from "#shared/format.ts";
import { parseCalendarDay, toCalendarDay } from "./date-range.ts";

export interface DayGroup<Item> {
  key: string;
  label: string;
  items: Item[];
}

/** The local day of a timestamp, which may itself be only a day. */
function calendarDayOf(timestamp: string): string | null {
  const date = parseCalendarDay(timestamp) ?? new Date(parseServerTime(timestamp));
  return Number.isNaN(date.getTime()) ? null : toCalendarDay(date);
}

/** Splits a list that is sorted by time into sections of a day; a day that comes back begins a new one. */
export function groupByDay<Item>(
  items: readonly Item[],
  timeOf: (item: Item) => string | null | undefined,
  now = new Date(),
  formatOlder: (day: string) => string | null = formatDate,
): DayGroup<Item>[] {
  const today = toCalendarDay(now);
  const yesterday = toCalendarDay(new Date(now.getFullYear(), now.getMonth(), now.getDate() - 1));
  const labelOf = (day: string | null) => {
    if (day === today) return "Today";
    if (day === yesterday) return "Yesterday";
    return (day && formatOlder(day)) ?? "Unknown date";
  };

  const groups: DayGroup<Item>[] = [];
  for (const item of items) {
    const label = labelOf(calendarDayOf(timeOf(item) ?? ""));
    const last = groups.at(-1);
    if (last?.label === label) last.items.push(item);
    else groups.push({ key: `${label}-${groups.length}`, label, items: [item] });
  }
  return groups;
}
