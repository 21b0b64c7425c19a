import { useCallback, useEffect, useLayoutEffect, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { fitColumns, isTooWide, serializeColumns } from "./column-widths.ts";

interface HiddenColumn {
  /** The table's id. It is only set in a `DataTable`. */
  id: string | undefined;
  name: string;
}

interface TableMeasurements {
  /** Whether content is hidden to the left or right. */
  hasMoreLeft: boolean;
  hasMoreRight: boolean;
  /** Whether the table is wider than its container. */
  wide: boolean;
  /** The columns that are hidden at this width. */
  hidden: HiddenColumn[];
}

/** Measures a table. Returns attributes for the elements around it, and the columns that don't fit. */
export function useTableFrame(label = "Table") {
  const container = useRef<HTMLDivElement>(null);
  const lastColumns = useRef("");
  const [measurements, setMeasurements] = useState<TableMeasurements>({
    hasMoreLeft: false,
    hasMoreRight: false,
    wide: false,
    hidden: [],
  });

  const measure = useCallback(() => {
    if (!container.current) return;
    const next = measureTable(container.current);
    setMeasurements((previous) => (JSON.stringify(previous) === JSON.stringify(next) ? previous : next));
  }, []);

  // Check the columns after each render, because they can change while the table's size stays the same. The observer
  // below covers everything else.
  useLayoutEffect(() => {
    const columns = serializeColumns(container.current!.querySelector("table")!);
    if (columns === lastColumns.current) return;
    lastColumns.current = columns;
    measure();
  });
  useEffect(() => {
    const element = container.current!;
    element.addEventListener("scroll", measure, { passive: true });
    // Render immediately. Otherwise, the old attributes would be visible for a frame.
    const observer = globalThis.ResizeObserver && new ResizeObserver(() => flushSync(measure));
    observer?.observe(element);
    observer?.observe(element.querySelector("table")!);
    return () => {
      element.removeEventListener("scroll", measure);
      observer?.disconnect();
    };
  }, [measure]);

  const { hasMoreLeft, hasMoreRight, wide, hidden } = measurements;
  const canScroll = hasMoreLeft || hasMoreRight;
  return {
    frameProps: {
      "data-slot": "table-frame",
      "data-frame": "",
      "data-more-left": hasMoreLeft || undefined,
      "data-more-right": hasMoreRight || undefined,
    },
    containerProps: {
      ref: container,
      "data-slot": "table-container",
      ...(canScroll && { tabIndex: 0, role: "region", "aria-label": `${label} (scrolls sideways)` }),
    },
    hidden,
    wide,
  };
}

const HIDEABLE_HEADER_SELECTOR = ":is([data-priority], [data-dropped] th):not([data-folded])";

function measureTable(container: HTMLElement): TableMeasurements {
  const table = container.querySelector("table")!;
  fitColumns(table);
  const { scrollLeft, clientWidth, scrollWidth } = container;
  return {
    hasMoreLeft: scrollLeft > 1,
    hasMoreRight: scrollLeft + clientWidth < scrollWidth - 1,
    wide: isTooWide(table),
    hidden: [...(table.tHead?.querySelectorAll(HIDEABLE_HEADER_SELECTOR) ?? [])]
      .filter((cell) => getComputedStyle(cell).display === "none")
      .map((cell) => ({ id: (cell as HTMLElement).dataset.column, name: getHeaderText(cell) }))
      .filter(({ name }) => name),
  };
}

/** Returns the header's text without its hidden explanation for screen readers. */
function getHeaderText(cell: Element): string {
  const copy = cell.cloneNode(true) as Element;
  for (const hidden of copy.querySelectorAll("[hidden]")) hidden.remove();
  return copy.textContent.trim();
}
