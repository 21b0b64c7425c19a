import type { BoxRun } from "../box.ts";

/** One box, or alike boxes that are shown and edited as one. */
export interface GridRow {
  /** Of its first box. */
  key: string;
  start: number;
  count: number;
  /** The first key of the run of alike boxes that the row can open or close. */
  runKey: string | null;
}

interface Grouping {
  isOn: boolean;
  /** The first keys of the runs that are shown box by box. */
  expanded: ReadonlySet<string>;
  /** The boxes of the row with the focus. They join no others, or typing in one box would change ten. */
  held: ReadonlySet<string>;
}

export function gridRows(runs: readonly BoxRun[], { isOn, expanded, held }: Grouping): GridRow[] {
  return runs.flatMap(({ start, keys }) => {
    const runKey = keys[0]!;
    const isOpen = !isOn || expanded.has(runKey);
    const rows: GridRow[] = [];
    keys.forEach((key, index) => {
      const last = rows.at(-1);
      const joins = isOn && last && held.has(key) === held.has(last.key) && (held.has(key) || !isOpen);
      if (joins) Object.assign(last, { count: last.count + 1, runKey });
      else
        rows.push({
          key,
          start: start + index,
          count: 1,
          runKey: isOn && isOpen && keys.length > 1 ? runKey : null,
        });
    });
    return rows;
  });
}

/** "box 3", "boxes 4–9". */
export const rowLabel = ({ start, count }: Pick<GridRow, "start" | "count">) =>
  count === 1 ? `box ${start + 1}` : `boxes ${start + 1}–${start + count}`;
