import {
  type KeyboardEvent as KeyPress,
  type PointerEvent,
  type ReactNode,
  type RefObject,
  useEffect,
  useRef,
  useState,
} from "react";
import { readStorage, writeStorage } from "#core/page/storage.ts";
import { clamp } from "#shared/arithmetic.ts";
import { useMediaQuery } from "../hooks/use-media-query.ts";
import { focusOrMain, scrollToFocusAfterTab } from "../keyboard/focus.ts";
import { isPageShortcut, useWindowKeys } from "../keyboard/page-keys.ts";
import { byLayout } from "../layout/by-layout.tsx";
import { mergeClasses } from "../merge-classes.ts";
import { isCovered } from "../overlay/overlays.ts";
import { useModalPanel } from "../overlay/use-modal-panel.ts";
import { RetryErrorBoundary } from "../status/retry-error-boundary.tsx";
import { DetailHeader } from "./detail-header.tsx";

const MIN_WIDTH = 320;
const MAX_WIDTH = 760;
/** The minimum space for the list and the handle. There can be less if the panel is already at its smallest width. */
const MIN_LIST_WIDTH = 400;
const KEY_STEP = 24;
const MIN_HEIGHT = 240;

/** The panel's distance from the top of the window while the page scrolls, and the space below it, in pixels. */
const STICKY_OFFSETS = byLayout({ top: 128, gap: 48 }, { top: 96, gap: 32 });

interface PanelProps {
  /** The panel's title, which is also its name for screen readers. */
  inspectorLabel: string;
  onClose: () => void;
  /** A second line under the title. */
  caption?: ReactNode;
  onPrev?: () => void;
  onNext?: () => void;
  /** The URL of the row's full page. */
  fullPageHref?: string;
  footer?: ReactNode;
}

interface SplitViewProps extends PanelProps {
  list: ReactNode;
  /** The details of the selected row. If absent, the panel is closed. */
  inspector?: ReactNode;
  /** The key for saving the panel's width. */
  storageKey: string;
  defaultWidth?: number;
  className?: string;
}

/** A list with the selected row's details beside it. In a narrow window, the details cover the page. */
export function SplitView({
  list,
  inspector,
  storageKey,
  defaultWidth = 440,
  className,
  ...panelProps
}: SplitViewProps) {
  const [width, setWidth] = usePanelWidth(storageKey, defaultWidth);
  return (
    <div className={mergeClasses("flex items-start", className)}>
      <div data-beside-details={inspector ? "" : undefined} className="min-w-0 flex-1">
        {list}
      </div>
      {inspector && (
        <DetailPanel width={width} onWidthChange={setWidth} {...panelProps}>
          {inspector}
        </DetailPanel>
      )}
    </div>
  );
}

/**
 * Returns `onPrev` and `onNext` for the rows around the selected one. Both are undefined if the selected row isn't in
 * the list.
 */
export function getRowNavigation(
  ids: readonly string[],
  selectedId: string | null,
  select: (id: string) => void,
) {
  const index = selectedId === null ? -1 : ids.indexOf(selectedId);
  const getStepHandler = (id: string | undefined) =>
    index < 0 || id === undefined ? undefined : () => select(id);
  return { onPrev: getStepHandler(ids[index - 1]), onNext: getStepHandler(ids[index + 1]) };
}

function usePanelWidth(storageKey: string, defaultWidth: number) {
  const key = `zq.split.${storageKey}`;
  const readWidth = (fallback: number) => {
    const stored = Number(readStorage(key));
    return stored >= MIN_WIDTH && stored <= MAX_WIDTH ? stored : fallback;
  };
  const [current, setCurrent] = useState(() => ({ key, width: readWidth(defaultWidth) }));
  if (current.key !== key) setCurrent({ key, width: readWidth(current.width) });

  function changeWidth(requestedWidth: number): void {
    const width = clamp(Math.round(requestedWidth), MIN_WIDTH, MAX_WIDTH);
    setCurrent({ key, width });
    writeStorage(key, String(width));
  }
  return [current.width, changeWidth] as const;
}

interface DetailPanelProps extends PanelProps {
  width: number;
  onWidthChange: (width: number) => void;
  children: ReactNode;
}

function DetailPanel({
  width,
  onWidthChange,
  inspectorLabel,
  footer,
  children,
  ...headerProps
}: DetailPanelProps) {
  const panel = useRef<HTMLElement>(null);
  const isModal = useMediaQuery("(max-width: 1023.98px)");
  useModalPanel(panel, isModal);
  useFocusReturn(panel);
  usePanelKeys(panel, headerProps);
  usePanelHeight(panel, !isModal);
  const offsetStyle = { "--dock-top": `${STICKY_OFFSETS.top}px`, "--dock-gap": `${STICKY_OFFSETS.gap}px` };

  return (
    <>
      {!isModal && (
        <ResizeHandle width={width} panel={panel} onWidthChange={onWidthChange} style={offsetStyle} />
      )}
      <aside
        ref={panel}
        data-split-panel=""
        data-slot="inspector"
        aria-label={inspectorLabel}
        {...(isModal && { role: "dialog", "aria-modal": true })}
        tabIndex={-1}
        onKeyUp={scrollToFocusAfterTab}
        style={
          isModal
            ? undefined
            : { ...offsetStyle, width, maxWidth: `max(${MIN_WIDTH}px, 100% - ${MIN_LIST_WIDTH}px)` }
        }
        className={mergeClasses(
          "flex flex-col overflow-y-auto overscroll-contain bg-panel text-copy outline-none",
          "transition-[opacity,translate] duration-150 starting:translate-x-2 starting:opacity-0",
          isModal
            ? "fixed inset-0 z-40"
            : "sticky top-(--dock-top) shrink-0 rounded-panel border border-edge shadow-card",
        )}
      >
        <DetailHeader title={inspectorLabel} {...headerProps} />
        <div data-slot="inspector-body" className="flex flex-col gap-4 p-panel aura:gap-5">
          <RetryErrorBoundary contentName="these details">{children}</RetryErrorBoundary>
        </div>
        {footer && (
          <div
            data-slot="inspector-footer"
            className="sticky bottom-0 z-1 mt-auto border-rule border-t bg-panel px-panel py-3"
          >
            {footer}
          </div>
        )}
      </aside>
    </>
  );
}

interface ResizeHandleProps {
  width: number;
  panel: RefObject<HTMLElement | null>;
  onWidthChange: (width: number) => void;
  style: Record<`--${string}`, string>;
}

function ResizeHandle({ width, panel, onWidthChange, style }: ResizeHandleProps) {
  // Returns the visible width, from which resizing starts. In a small window, the panel can be narrower than `width`.
  const getVisibleWidth = () => panel.current?.offsetWidth || width;
  const onWidthChangeRef = useRef(onWidthChange);
  useEffect(() => {
    onWidthChangeRef.current = onWidthChange;
  });

  // The panel is on the right, so it grows as the handle moves to the left.
  function onKeyDown(event: KeyPress): void {
    const step = { ArrowLeft: KEY_STEP, ArrowRight: -KEY_STEP }[event.key];
    if (!step) return;
    event.preventDefault();
    // Only narrowing starts from the visible width. Otherwise, widening could save a smaller width than before.
    const startWidth = step > 0 ? width : getVisibleWidth();
    onWidthChange(startWidth + step);
  }

  function onPointerDown({ clientX, pointerId, currentTarget }: PointerEvent<HTMLElement>): void {
    currentTarget.setPointerCapture(pointerId);
    const startWidth = getVisibleWidth();
    const dragController = new AbortController();
    const { signal } = dragController;
    window.addEventListener(
      "pointermove",
      (move) => onWidthChangeRef.current(startWidth + clientX - move.clientX),
      {
        signal,
      },
    );
    window.addEventListener("pointerup", () => dragController.abort(), { signal });
    window.addEventListener("pointercancel", () => dragController.abort(), { signal });
  }

  return (
    <div
      role="separator"
      aria-orientation="vertical"
      aria-label="Resize the detail panel"
      aria-valuenow={width}
      aria-valuemin={MIN_WIDTH}
      aria-valuemax={MAX_WIDTH}
      tabIndex={0}
      onKeyDown={onKeyDown}
      onPointerDown={onPointerDown}
      style={style}
      className="group/handle sticky top-(--dock-top) flex h-[calc(100vh-var(--dock-top)-var(--dock-gap))] w-4 shrink-0 cursor-col-resize touch-none select-none items-center justify-center outline-none"
    >
      <span className="h-10 w-1 rounded-pill bg-line transition-colors group-hover/handle:bg-ink-3 group-focus-visible/handle:bg-focus group-active/handle:bg-accent" />
    </div>
  );
}

/** If the focus is in the panel when it closes, moves it back to its last position in the list. */
function useFocusReturn(ref: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const list = ref.current?.parentElement?.firstElementChild;
    let lastFocused = document.activeElement;
    const rememberFocus = ({ target }: Event) => {
      // Ignore the pager. Tab visits it on the way from the row to the panel.
      if ((target as Element).closest("tbody") || !lastFocused?.closest("tbody"))
        lastFocused = target as Element;
    };
    list?.addEventListener("focusin", rememberFocus);
    return () => {
      list?.removeEventListener("focusin", rememberFocus);
      if (document.activeElement === document.body && lastFocused !== document.body) focusOrMain(lastFocused);
      // Scroll to the focused row, because closing the panel may have moved the list.
      const focused = list?.querySelector(":focus-visible");
      focused?.scrollIntoView({ block: "nearest" });
    };
  }, [ref]);
}

type PanelKeys = Pick<PanelProps, "onClose" | "onPrev" | "onNext">;

function usePanelKeys(ref: RefObject<HTMLElement | null>, { onClose, onPrev, onNext }: PanelKeys): void {
  useWindowKeys((event) => {
    const panel = ref.current;
    if (event.key === "Escape") {
      if (event.defaultPrevented || isCovered(panel)) return;
      event.preventDefault();
      onClose();
      return;
    }
    const selectRow = { "[": onPrev, "]": onNext }[event.key];
    if (!selectRow || !panel?.contains(event.target as Element) || !isPageShortcut(event, panel)) return;
    event.preventDefault();
    selectRow();
  });
}

/** Lets the panel extend to the bottom of the window, however far the page is scrolled. */
function usePanelHeight(ref: RefObject<HTMLElement | null>, isDocked: boolean): void {
  useEffect(() => {
    const panel = ref.current;
    if (!isDocked || !panel) return;
    const updateMaxHeight = () => {
      const top = Math.max(panel.getBoundingClientRect().top, STICKY_OFFSETS.top);
      panel.style.maxHeight = `${Math.max(MIN_HEIGHT, window.innerHeight - top - STICKY_OFFSETS.gap)}px`;
    };
    updateMaxHeight();
    window.addEventListener("scroll", updateMaxHeight, { capture: true, passive: true });
    window.addEventListener("resize", updateMaxHeight);
    // Also update the height when the page's content changes size, because this can move the panel.
    let frame = 0;
    const resizeObserver = new ResizeObserver(() => {
      frame = requestAnimationFrame(updateMaxHeight);
    });
    resizeObserver.observe(document.body);
    return () => {
      resizeObserver.disconnect();
      cancelAnimationFrame(frame);
      window.removeEventListener("scroll", updateMaxHeight, { capture: true });
      window.removeEventListener("resize", updateMaxHeight);
      panel.style.maxHeight = "";
    };
  }, [ref, isDocked]);
}
