import { type Range, useVirtualizer } from "@tanstack/react-virtual";
import {
  Fragment,
  type ReactNode,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { clamp } from "#shared/arithmetic.ts";
import { useIsPrinting } from "../hooks/use-is-printing.ts";
import { holdColumnWidths, releaseColumnWidths } from "./column-widths.ts";

/** Longer lists only render the rows that are in view. */
export const MOST_ROWS_DRAWN = 200;
/**
 * Returns the number of rows in a block. Rows are rendered in blocks, with a spare block above and below the visible
 * ones. Expensive rows have smaller blocks.
 */
const blockSize = (most: number) => clamp(Math.floor(most / 10), 2, 8);
const GUESSED_HEIGHT = 40;

/**
 * Marks the first element of each row. Unmarked elements after it, such as the row's details, belong to the
 * same row.
 */
export interface RowMarks {
  "data-row-index": number;
}

interface RowsInViewProps<Row> {
  rows: readonly Row[];
  rowKey: (row: Row) => string;
  /** The element type of the rows, and of the placeholders for rows that are out of view. */
  as: "tr" | "li" | "div";
  /** The positions of rows to render even when they are out of view. The focused row is always rendered. */
  keep?: number | readonly number[];
  /** Longer lists only render the rows that are in view. Set a lower limit if each row is expensive to render. */
  most?: number;
  children: (row: Row, marks: RowMarks) => ReactNode;
}

/**
 * Renders only the visible rows of a long list, but all of them for printing. Rows lose their state when they scroll
 * out of view, so store it outside the rows.
 */
export function RowsInView<Row>({
  rows,
  rowKey,
  as: Gap,
  keep,
  most = MOST_ROWS_DRAWN,
  children,
}: RowsInViewProps<Row>) {
  const isPrinting = useIsPrinting();
  const isWindowed = rows.length > most && !isPrinting;
  const { start, stretches, height } = useRowWindow(rows.length, isWindowed, keep, blockSize(most));
  const draw = (row: Row, index: number) => (
    <Fragment key={rowKey(row)}>{children(row, { "data-row-index": index })}</Fragment>
  );
  if (!isWindowed) return rows.map(draw);

  // Exclude the gap from scroll anchoring, or the page would jump.
  const gap = (key: string, size: number, ref?: (element: HTMLElement | null) => void) => (
    <Gap
      key={key}
      ref={ref}
      data-gap=""
      aria-hidden="true"
      style={{ height: size, border: 0, overflowAnchor: "none" }}
    />
  );
  const drawn = [gap("gap first", stretches[0]?.start ?? 0, start)];
  stretches.forEach(({ index, end }, at) => {
    drawn.push(draw(rows[index]!, index));
    const next = stretches[at + 1];
    if ((next?.index ?? rows.length) > index + 1)
      drawn.push(gap(`gap ${index}`, (next?.start ?? height) - end));
  });
  return drawn;
}

/** Returns the rows to render, and their positions within the full height of the list. */
function useRowWindow(
  count: number,
  enabled: boolean,
  keep: RowsInViewProps<unknown>["keep"],
  block: number,
) {
  const [firstGap, start] = useState<HTMLElement | null>(null);
  const list = firstGap?.parentElement;
  const table = list?.parentElement instanceof HTMLTableElement ? list.parentElement : null;
  const [focused, setFocused] = useState<number>();
  const usualHeight = useRef(GUESSED_HEIGHT);

  const virtualizer = useVirtualizer({
    count,
    enabled,
    estimateSize: () => usualHeight.current,
    rangeExtractor: (range) => rowsToDraw(range, block, [keep, around(focused)].flat()),
    useFlushSync: false,
    // Measures the list's position in the window, so that it works in any scroll area: the page, a sheet or a
    // panel.
    getScrollElement: () => firstGap,
    initialRect: windowSize(),
    observeElementRect: (_, tell) => watchPage(() => tell(windowSize())),
    observeElementOffset: ({ scrollElement }, tell) =>
      watchPage(() => tell(-(scrollElement?.getBoundingClientRect().top ?? 0), false)),
    scrollToFn() {},
  });
  virtualizer.shouldAdjustScrollPositionOnItemSizeChange = () => false;
  const stretches = virtualizer.getVirtualItems();

  const measure = useEffectEvent(() => {
    if (!list) return;
    if (table) holdColumnWidths(table);
    const heights = measureRows(list);
    const leading = [...Array(block).keys()].map((index) => heights.get(index) ?? 0).sort((a, b) => a - b);
    const usual = leading[block >> 1]!;
    // Only update the estimate at the top of the list. Further down, a new estimate would move the rows in view.
    if (leading[0]! > 0 && Math.abs(usual - usualHeight.current) > 0.5) {
      usualHeight.current = usual;
      virtualizer.measure();
    }
    for (const [index, height] of heights) if (height > 0) virtualizer.resizeItem(index, height);
  });
  const drawn = stretches.map(({ index }) => index).join();
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs when other rows are rendered
  useLayoutEffect(() => measure(), [list, drawn]);

  useEffect(() => {
    if (!list) return;
    // Wait a frame, because measuring can change the size again.
    const observer = new ResizeObserver(() => requestAnimationFrame(() => measure()));
    observer.observe(list);
    const follow = ({ target }: Event) => {
      const row = [...list.children].find((child) => child.contains(target as Node));
      setFocused(row && ownerOf(row));
    };
    list.addEventListener("focusin", follow);
    return () => {
      observer.disconnect();
      list.removeEventListener("focusin", follow);
      if (table) releaseColumnWidths(table);
    };
  }, [list, table]);

  return { start, stretches, height: virtualizer.getTotalSize() };
}

/**
 * Also render the focused row and its neighbors, so that the arrow keys still work after the user has scrolled away.
 */
const around = (index: number | undefined) => (index === undefined ? [] : [index - 1, index, index + 1]);

const windowSize = () => ({ width: window.innerWidth, height: window.innerHeight });

/** Calls `tell` immediately, and again whenever the list may have moved in the window. */
function watchPage(tell: () => void): () => void {
  const listening = new AbortController();
  window.addEventListener("scroll", tell, { capture: true, passive: true, signal: listening.signal });
  window.addEventListener("resize", tell, listening);
  const observer = new ResizeObserver(tell);
  observer.observe(document.body);
  tell();
  return () => {
    listening.abort();
    observer.disconnect();
  };
}

function rowsToDraw(
  { startIndex, endIndex, count }: Range,
  block: number,
  kept: (number | undefined)[],
): number[] {
  const first = (Math.floor(startIndex / block) - 1) * block;
  const inView = Array.from(
    { length: (Math.floor(endIndex / block) + 2) * block - first },
    (_, n) => first + n,
  );
  return [...new Set([...inView, ...kept])]
    .filter((index): index is number => index !== undefined && index >= 0 && index < count)
    .sort((a, b) => a - b);
}

/** Returns the position of the row that a child of the list belongs to. */
function ownerOf(child: Element): number | undefined {
  const index = child.getAttribute("data-row-index");
  if (index !== null) return Number(index);
  return child.previousElementSibling ? ownerOf(child.previousElementSibling) : undefined;
}

/** Returns the heights of the rendered rows by position. Each includes the row's details. */
function measureRows(list: Element): Map<number, number> {
  const heights = new Map<number, number>();
  let below = list.lastElementChild?.getBoundingClientRect().bottom ?? 0;
  for (const child of [...list.querySelectorAll(":scope > :is([data-row-index], [data-gap])")].reverse()) {
    const { top } = child.getBoundingClientRect();
    if (!child.hasAttribute("data-gap")) heights.set(ownerOf(child)!, below - top);
    below = top;
  }
  return heights;
}
