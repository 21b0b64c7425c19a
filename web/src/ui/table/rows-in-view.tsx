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
export const MAX_RENDERED_ROWS = 200;
/**
 * Returns the number of rows in a block. Rows are rendered in blocks, with a spare block above and below the visible
 * ones. Expensive rows have smaller blocks.
 */
const getBlockSize = (maxRows: number) => clamp(Math.floor(maxRows / 10), 2, 8);
const DEFAULT_ROW_HEIGHT = 40;

/**
 * Marks the first element of each row. Unmarked elements after it, such as the row's details, belong to the
 * same row.
 */
export interface RowElementProps {
  "data-row-index": number;
}

interface RowsInViewProps<Row> {
  rows: readonly Row[];
  rowKey: (row: Row) => string;
  /** The element type of the rows, and of the placeholders for rows that are out of view. */
  as: "tr" | "li" | "div";
  /** The positions of rows to render even when they are out of view. The focused row is always rendered. */
  alwaysRender?: number | readonly number[];
  /** Longer lists only render the rows that are in view. Set a lower limit if each row is expensive to render. */
  maxRows?: number;
  children: (row: Row, rowProps: RowElementProps) => ReactNode;
}

/**
 * Renders only the visible rows of a long list, but all of them for printing. Rows lose their state when they scroll
 * out of view, so store it outside the rows.
 */
export function RowsInView<Row>({
  rows,
  rowKey,
  as: Gap,
  alwaysRender,
  maxRows = MAX_RENDERED_ROWS,
  children,
}: RowsInViewProps<Row>) {
  const isPrinting = useIsPrinting();
  const isWindowed = rows.length > maxRows && !isPrinting;
  const { firstGapRef, virtualRows, height } = useRowWindow(
    rows.length,
    isWindowed,
    alwaysRender,
    getBlockSize(maxRows),
  );
  const renderRow = (row: Row, index: number) => (
    <Fragment key={rowKey(row)}>{children(row, { "data-row-index": index })}</Fragment>
  );
  if (!isWindowed) return rows.map(renderRow);

  // Exclude the gap from scroll anchoring, or the page would jump.
  const renderGap = (key: string, size: number, ref?: (element: HTMLElement | null) => void) => (
    <Gap
      key={key}
      ref={ref}
      data-gap=""
      aria-hidden="true"
      style={{ height: size, border: 0, overflowAnchor: "none" }}
    />
  );
  const elements = [renderGap("gap first", virtualRows[0]?.start ?? 0, firstGapRef)];
  virtualRows.forEach(({ index, end }, i) => {
    elements.push(renderRow(rows[index]!, index));
    const nextRow = virtualRows[i + 1];
    const nextIndex = nextRow?.index ?? rows.length;
    const gapHeight = (nextRow?.start ?? height) - end;
    if (nextIndex > index + 1) elements.push(renderGap(`gap ${index}`, gapHeight));
  });
  return elements;
}

/** Returns the rows to render, and their positions within the full height of the list. */
function useRowWindow(
  count: number,
  enabled: boolean,
  alwaysRender: RowsInViewProps<unknown>["alwaysRender"],
  rowsPerBlock: number,
) {
  const [firstGap, setFirstGap] = useState<HTMLElement | null>(null);
  const list = firstGap?.parentElement;
  const table = list?.parentElement instanceof HTMLTableElement ? list.parentElement : null;
  const focusedIndex = useFocusedIndex(list);
  const estimatedHeight = useRef(DEFAULT_ROW_HEIGHT);

  const virtualizer = useVirtualizer({
    count,
    enabled,
    estimateSize: () => estimatedHeight.current,
    rangeExtractor: (range) =>
      getRowsToRender(range, rowsPerBlock, [alwaysRender, includeNeighbors(focusedIndex)].flat()),
    useFlushSync: false,
    // Measures the list's position in the window, so that it works in any scroll area: the page, a sheet or a
    // panel.
    getScrollElement: () => firstGap,
    initialRect: getWindowSize(),
    observeElementRect: (_, notify) => observePosition(() => notify(getWindowSize())),
    observeElementOffset: ({ scrollElement }, notify) =>
      observePosition(() => {
        const top = scrollElement?.getBoundingClientRect().top ?? 0;
        const isScrolling = false;
        notify(-top, isScrolling);
      }),
    scrollToFn() {},
  });
  virtualizer.shouldAdjustScrollPositionOnItemSizeChange = () => false;
  const virtualRows = virtualizer.getVirtualItems();

  const measure = useEffectEvent(() => {
    if (!list) return;
    if (table) holdColumnWidths(table);
    const heights = measureRows(list);
    const firstHeights = [...Array(rowsPerBlock).keys()]
      .map((index) => heights.get(index) ?? 0)
      .sort((a, b) => a - b);
    const medianHeight = firstHeights[Math.floor(rowsPerBlock / 2)]!;
    const isTopRendered = firstHeights.every((height) => height > 0);
    // Only update the estimate at the top of the list. Further down, a new estimate would move the rows in view.
    if (isTopRendered && Math.abs(medianHeight - estimatedHeight.current) > 0.5) {
      estimatedHeight.current = medianHeight;
      virtualizer.measure();
    }
    for (const [index, height] of heights) if (height > 0) virtualizer.resizeItem(index, height);
  });
  const renderedIndexes = virtualRows.map(({ index }) => index).join();
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs when other rows are rendered
  useLayoutEffect(() => measure(), [list, renderedIndexes]);

  useEffect(() => {
    if (!list) return;
    // Wait a frame, because measuring can change the size again.
    const observer = new ResizeObserver(() => requestAnimationFrame(() => measure()));
    observer.observe(list);
    return () => {
      observer.disconnect();
      if (table) releaseColumnWidths(table);
    };
  }, [list, table]);

  return { firstGapRef: setFirstGap, virtualRows, height: virtualizer.getTotalSize() };
}

/** Returns the position of the row that last had the focus. */
function useFocusedIndex(list: HTMLElement | null | undefined): number | undefined {
  const [focusedIndex, setFocusedIndex] = useState<number>();
  useEffect(() => {
    if (!list) return;
    const onFocusIn = ({ target }: Event) => {
      const row = [...list.children].find((child) => child.contains(target as Node));
      setFocusedIndex(row && getRowIndex(row));
    };
    list.addEventListener("focusin", onFocusIn);
    return () => list.removeEventListener("focusin", onFocusIn);
  }, [list]);
  return focusedIndex;
}

/**
 * Also render the focused row and its neighbors, so that the arrow keys still work after the user has scrolled away.
 */
const includeNeighbors = (index: number | undefined) =>
  index === undefined ? [] : [index - 1, index, index + 1];

const getWindowSize = () => ({ width: window.innerWidth, height: window.innerHeight });

/** Calls `notify` immediately, and again whenever the list may have moved in the window. */
function observePosition(notify: () => void): () => void {
  const controller = new AbortController();
  window.addEventListener("scroll", notify, { capture: true, passive: true, signal: controller.signal });
  window.addEventListener("resize", notify, controller);
  const observer = new ResizeObserver(notify);
  observer.observe(document.body);
  notify();
  return () => {
    controller.abort();
    observer.disconnect();
  };
}

function getRowsToRender(
  { startIndex, endIndex, count }: Range,
  rowsPerBlock: number,
  alwaysRender: (number | undefined)[],
): number[] {
  // Add a spare block at each end.
  const start = (Math.floor(startIndex / rowsPerBlock) - 1) * rowsPerBlock;
  const end = (Math.floor(endIndex / rowsPerBlock) + 2) * rowsPerBlock;
  const inView = Array.from({ length: end - start }, (_, n) => start + n);
  return [...new Set([...inView, ...alwaysRender])]
    .filter((index): index is number => index !== undefined && index >= 0 && index < count)
    .sort((a, b) => a - b);
}

/** Returns the position of the row that a child of the list belongs to. */
function getRowIndex(child: Element): number | undefined {
  const index = child.getAttribute("data-row-index");
  if (index !== null) return Number(index);
  return child.previousElementSibling ? getRowIndex(child.previousElementSibling) : undefined;
}

/** Returns the heights of the rendered rows by position. Each includes the row's details. */
function measureRows(list: Element): Map<number, number> {
  const heights = new Map<number, number>();
  let bottom = list.lastElementChild?.getBoundingClientRect().bottom ?? 0;
  for (const child of [...list.querySelectorAll(":scope > :is([data-row-index], [data-gap])")].reverse()) {
    const { top } = child.getBoundingClientRect();
    if (!child.hasAttribute("data-gap")) heights.set(getRowIndex(child)!, bottom - top);
    bottom = top;
  }
  return heights;
}
