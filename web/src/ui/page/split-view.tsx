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
import { focusOrMain } from "../keyboard/focus.ts";
import { isPageKey, useWindowKeys } from "../keyboard/page-keys.ts";
import { byLayout } from "../layout/by-layout.tsx";
import { mergeClasses } from "../merge-classes.ts";
import { isCovered } from "../overlay/overlays.ts";
import { useModalPanel } from "../overlay/use-modal-panel.ts";
import { Contained } from "../status/contained.tsx";
import { DetailHeader } from "./detail-header.tsx";

const NARROWEST = 320;
const WIDEST = 760;
/** The minimum space for the list and the handle. There can be less if the panel is already at its smallest width. */
const LIST_ROOM = 400;
const KEY_STEP = 24;
const LEAST_HEIGHT = 240;

/** The panel's distance from the top of the window while the page scrolls, and the space below it, in pixels. */
const DOCK = byLayout({ top: 128, gap: 48 }, { top: 96, gap: 32 });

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
  ...panel
}: SplitViewProps) {
  const [width, setWidth] = usePanelWidth(storageKey, defaultWidth);
  return (
    <div className={mergeClasses("flex items-start", className)}>
      <div data-beside-details={inspector ? "" : undefined} className="min-w-0 flex-1">
        {list}
      </div>
      {inspector && (
        <DetailPanel width={width} onWidth={setWidth} {...panel}>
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
export function rowSteps(ids: readonly string[], selected: string | null, select: (id: string) => void) {
  const at = selected === null ? -1 : ids.indexOf(selected);
  const stepTo = (id: string | undefined) => (at < 0 || id === undefined ? undefined : () => select(id));
  return { onPrev: stepTo(ids[at - 1]), onNext: stepTo(ids[at + 1]) };
}

function usePanelWidth(storageKey: string, defaultWidth: number) {
  const key = `zq.split.${storageKey}`;
  const read = (otherwise: number) => {
    const stored = Number(readStorage(key));
    return stored >= NARROWEST && stored <= WIDEST ? stored : otherwise;
  };
  const [held, setHeld] = useState(() => ({ key, width: read(defaultWidth) }));
  if (held.key !== key) setHeld({ key, width: read(held.width) });

  function askFor(asked: number): void {
    const width = clamp(Math.round(asked), NARROWEST, WIDEST);
    setHeld({ key, width });
    writeStorage(key, String(width));
  }
  return [held.width, askFor] as const;
}

interface DetailPanelProps extends PanelProps {
  width: number;
  onWidth: (width: number) => void;
  children: ReactNode;
}

function DetailPanel({ width, onWidth, inspectorLabel, footer, children, ...header }: DetailPanelProps) {
  const panel = useRef<HTMLElement>(null);
  const isModal = useMediaQuery("(max-width: 1023.98px)");
  useModalPanel(panel, isModal);
  useFocusReturn(panel);
  usePanelKeys(panel, header);
  usePanelHeight(panel, !isModal);
  const dock = { "--dock-top": `${DOCK.top}px`, "--dock-gap": `${DOCK.gap}px` };

  return (
    <>
      {!isModal && <ResizeHandle width={width} panel={panel} onWidth={onWidth} style={dock} />}
      <aside
        ref={panel}
        data-split-panel=""
        data-slot="inspector"
        aria-label={inspectorLabel}
        {...(isModal && { role: "dialog", "aria-modal": true })}
        tabIndex={-1}
        style={
          isModal ? undefined : { ...dock, width, maxWidth: `max(${NARROWEST}px, 100% - ${LIST_ROOM}px)` }
        }
        className={mergeClasses(
          "flex flex-col overflow-y-auto overscroll-contain bg-panel text-copy outline-none",
          "transition-[opacity,translate] duration-150 starting:translate-x-2 starting:opacity-0",
          isModal
            ? "fixed inset-0 z-40"
            : "sticky top-(--dock-top) shrink-0 rounded-panel border border-edge shadow-card",
        )}
      >
        <DetailHeader title={inspectorLabel} {...header} />
        <div data-slot="inspector-body" className="flex flex-col gap-4 p-panel aura:gap-5">
          <Contained thing="these details">{children}</Contained>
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
  onWidth: (width: number) => void;
  style: Record<`--${string}`, string>;
}

function ResizeHandle({ width, panel, onWidth, style }: ResizeHandleProps) {
  // Returns the visible width, from which resizing starts. In a small window, the panel can be narrower than `width`.
  const drawnWidth = () => panel.current?.offsetWidth || width;
  const askFor = useRef(onWidth);
  useEffect(() => {
    askFor.current = onWidth;
  });

  // The panel is on the right, so it grows as the handle moves to the left.
  function onKeyDown(event: KeyPress): void {
    const step = { ArrowLeft: KEY_STEP, ArrowRight: -KEY_STEP }[event.key];
    if (!step) return;
    event.preventDefault();
    onWidth(step > 0 ? width + step : drawnWidth() + step);
  }

  function onPointerDown({ clientX, pointerId, currentTarget }: PointerEvent<HTMLElement>): void {
    currentTarget.setPointerCapture(pointerId);
    const start = drawnWidth();
    const drag = new AbortController();
    const { signal } = drag;
    window.addEventListener("pointermove", (move) => askFor.current(start + clientX - move.clientX), {
      signal,
    });
    window.addEventListener("pointerup", () => drag.abort(), { signal });
    window.addEventListener("pointercancel", () => drag.abort(), { signal });
  }

  return (
    <div
      role="separator"
      aria-orientation="vertical"
      aria-label="Resize the detail panel"
      aria-valuenow={width}
      aria-valuemin={NARROWEST}
      aria-valuemax={WIDEST}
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
    let last = document.activeElement;
    const remember = ({ target }: Event) => {
      // Ignore the pager. Tab visits it on the way from the row to the panel.
      if ((target as Element).closest("tbody") || !last?.closest("tbody")) last = target as Element;
    };
    list?.addEventListener("focusin", remember);
    return () => {
      list?.removeEventListener("focusin", remember);
      if (document.activeElement === document.body && last !== document.body) focusOrMain(last);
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
    const step = { "[": onPrev, "]": onNext }[event.key];
    if (!step || !panel?.contains(event.target as Element) || !isPageKey(event, panel)) return;
    event.preventDefault();
    step();
  });
}

/** Lets the panel extend to the bottom of the window, however far the page is scrolled. */
function usePanelHeight(ref: RefObject<HTMLElement | null>, docked: boolean): void {
  useEffect(() => {
    const panel = ref.current;
    if (!docked || !panel) return;
    const limit = () => {
      const top = Math.max(panel.getBoundingClientRect().top, DOCK.top);
      panel.style.maxHeight = `${Math.max(LEAST_HEIGHT, window.innerHeight - top - DOCK.gap)}px`;
    };
    limit();
    window.addEventListener("scroll", limit, { capture: true, passive: true });
    window.addEventListener("resize", limit);
    // Also update the height when the page's content changes size, because this can move the panel.
    let frame = 0;
    const sizes = new ResizeObserver(() => {
      frame = requestAnimationFrame(limit);
    });
    sizes.observe(document.body);
    return () => {
      sizes.disconnect();
      cancelAnimationFrame(frame);
      window.removeEventListener("scroll", limit, { capture: true });
      window.removeEventListener("resize", limit);
      panel.style.maxHeight = "";
    };
  }, [ref, docked]);
}
