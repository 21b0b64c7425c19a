import type { BoxGroup } from "../box.ts";

/** One box, or several identical boxes that are shown and edited together. */
export interface GridRow {
  /** The key of the first box. */
  key: string;
  start: number;
  count: number;
  /** The first key of the group that this row can expand or collapse. */
  groupKey: string | null;
}

interface Grouping {
  isEnabled: boolean;
  /** The keys of boxes in expanded groups. */
  expanded: ReadonlySet<string>;
  /**
   * The boxes of the focused row. They aren't grouped with others. Otherwise, typing in one box could change a whole
   * group.
   */
  activeKeys: ReadonlySet<string>;
}

export function createGridRows(
  groups: readonly BoxGroup[],
  { isEnabled, expanded, activeKeys }: Grouping,
): GridRow[] {
  return groups.flatMap(({ start, keys }) => {
    const groupKey = keys[0]!;
    const isExpanded = !isEnabled || expanded.has(groupKey);
    const rows: GridRow[] = [];
    keys.forEach((key, index) => {
      const lastRow = rows.at(-1);
      const isActive = activeKeys.has(key);
      const isLastRowActive = lastRow !== undefined && activeKeys.has(lastRow.key);
      // The boxes of the focused row stay together, even if their group is expanded.
      const canShareRow = isActive ? isLastRowActive : !isLastRowActive && !isExpanded;
      if (isEnabled && lastRow && canShareRow) Object.assign(lastRow, { count: lastRow.count + 1, groupKey });
      else
        rows.push({
          key,
          start: start + index,
          count: 1,
          groupKey: isEnabled && isExpanded && keys.length > 1 ? groupKey : null,
        });
    });
    return rows;
  });
}

/** Describes a row, for example as "box 3" or "boxes 4–9". */
export const rowLabel = ({ start, count }: Pick<GridRow, "start" | "count">) =>
  count === 1 ? `box ${start + 1}` : `boxes ${start + 1}–${start + count}`;
