/*
 * Shows the sidebar in one of three forms: inline panel, rail, or rail with a floating panel over
 * the page. The window width and the saved collapsed setting choose between panel and rail, while
 * the floating panel has its own state that ends with a navigation. The rail's expand button goes
 * through expand, which remembers the button so that closeFloatingPanel can give the focus back.
 * The floating panel exists only while it is open, so its listeners do too.
 */
import { useEffect, useEffectEvent, useLayoutEffect, useRef } from "react";
import { useMediaQuery } from "#ui/hooks/use-media-query.ts";
import { mergeClasses } from "#ui/merge-classes.ts";
import { focusTabStop } from "../keyboard/use-roving-focus.ts";
import { toggleWithFocus } from "../navigation/sidebar-list.ts";
import { useOpenUntilNavigation } from "../use-open-until-navigation.ts";
import { SidebarPanel } from "./sidebar-panel.tsx";
import { SidebarRail } from "./sidebar-rail.tsx";
import { useSleekPanelCollapsed } from "./sidebar-state.ts";

const PANEL_WIDTH = "16.25rem";
const RAIL_WIDTH = "3.75rem";
const SURFACE_STYLE = "rounded-panel bg-rail inset-ring inset-ring-edge";

interface SleekSidebarProps {
  openShortcuts: () => void;
}

export function SleekSidebar({ openShortcuts }: SleekSidebarProps) {
  const isNarrow = useMediaQuery("(max-width: 1023.98px)");
  const [isCollapsed, setCollapsed] = useSleekPanelCollapsed();
  const [isFloatingPanelOpen, setFloatingPanelOpen] = useOpenUntilNavigation();
  const opener = useRef<HTMLElement>(null);
  const sidebar = useRef<HTMLElement>(null);
  // The saved setting counts only in wide windows. A narrow window shows the rail whatever was
  // saved.
  const isExpanded = !isNarrow && !isCollapsed;
  // Rules out the floating panel while the inline one is shown, for example after the window is
  // widened. Otherwise two elements would have the id "sleek-sidebar".
  const isFloating = isFloatingPanelOpen && !isExpanded;
  const width = isExpanded ? PANEL_WIDTH : RAIL_WIDTH;

  // Publishes the space that the sidebar takes up: 16.25 + 1 = 17.25rem expanded, 3.75 + 1 =
  // 4.75rem as a rail. The extra 1rem is the padding on both sides. A layout effect sets it before
  // the browser paints.
  useLayoutEffect(() => {
    document.documentElement.style.setProperty("--sk-side", `calc(${width} + 1rem)`);
  }, [width]);
  // Separate from the effect above, so that the variable is removed on unmounting and not at each
  // change of width.
  useLayoutEffect(() => () => void document.documentElement.style.removeProperty("--sk-side"), []);

  const updateCollapsed = (collapsed: boolean) =>
    toggleWithFocus(sidebar.current, () => setCollapsed(collapsed));

  // In a narrow window the same button opens and closes the floating panel, and the saved setting
  // stays as it is.
  function expand(button: HTMLElement) {
    opener.current = button;
    if (isNarrow) setFloatingPanelOpen(!isFloating);
    else updateCollapsed(false);
  }

  function closeFloatingPanel({ returnFocus }: ClosingOptions) {
    setFloatingPanelOpen(false);
    // Waits a frame, so that the panel can leave the page before the focus moves.
    if (returnFocus) requestAnimationFrame(() => opener.current?.focus({ preventScroll: true }));
  }

  return (
    <>
      <div
        className="sticky top-0 z-20 h-dvh shrink-0 p-2 transition-[width] duration-150 ease-out max-sm:hidden"
        style={{ width: `calc(${width} + 1rem)` }}
      >
        <aside
          ref={sidebar}
          id={isExpanded ? "sleek-sidebar" : undefined}
          aria-label="Sidebar"
          className={mergeClasses("h-full overflow-hidden", SURFACE_STYLE)}
        >
          {/* The content always has the sidebar's final width, so that it doesn't move while the sidebar expands or
              collapses. */}
          <div className="h-full" style={{ width }}>
            {isExpanded ? (
              <SidebarPanel
                mode="inline"
                openShortcuts={openShortcuts}
                onCollapse={() => updateCollapsed(true)}
              />
            ) : (
              <SidebarRail onExpand={expand} isFloating={isFloating} openShortcuts={openShortcuts} />
            )}
          </div>
        </aside>
      </div>
      {isFloating && (
        <FloatingPanel opener={opener} onClose={closeFloatingPanel} openShortcuts={openShortcuts} />
      )}
    </>
  );
}

/** Menus and dialogs that open from the panel. Clicking them doesn't close it. */
const POPUP_SELECTOR = "[data-radix-popper-content-wrapper], [role=dialog], [data-slot=dialog-overlay]";

interface ClosingOptions {
  /** Whether to move the focus back to the button that opened the panel. */
  returnFocus: boolean;
}

interface FloatingPanelProps {
  /**
   * The ref of the expand button, which needs its own handling when the user clicks outside the
   * panel.
   */
  opener: { current: HTMLElement | null };
  onClose: (options: ClosingOptions) => void;
  openShortcuts: () => void;
}

function FloatingPanel({ opener, onClose, openShortcuts }: FloatingPanelProps) {
  const panel = useRef<HTMLElement>(null);

  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    // If a menu or dialog has already handled Escape, the panel stays open, so one key press
    // closes one layer.
    if (event.key !== "Escape" || event.defaultPrevented) return;
    event.preventDefault();
    onClose({ returnFocus: true });
  });
  const onPointerDown = useEffectEvent(({ target }: PointerEvent) => {
    // Ignore clicks on the body. While a menu is open, a click beside it hits the body, whatever is under the pointer.
    if (!(target instanceof Element) || target === document.body) return;
    // The opener is left out because its own click toggles the panel: closing on pointerdown would
    // make the click that follows open it again. Popups are checked by selector because they can
    // be rendered outside the panel's element.
    if (panel.current?.contains(target) || opener.current?.contains(target) || target.closest(POPUP_SELECTOR))
      return;
    // The user is already pointing at something else, so pulling the focus back to the opener
    // would be in the way.
    onClose({ returnFocus: false });
  });

  // The listeners are added once, and the effect events still let them call the onClose of the
  // latest render.
  useEffect(() => {
    const keyDownListener = (event: KeyboardEvent) => onKeyDown(event);
    const pointerDownListener = (event: PointerEvent) => onPointerDown(event);
    // Cleaning up cancels this frame, so the callback can't run after unmounting, when the ref
    // would be null.
    const frame = requestAnimationFrame(() => focusTabStop(panel.current!));
    window.addEventListener("keydown", keyDownListener);
    // Listens in the capture phase, so that the panel also notices clicks on elements that stop
    // the event from bubbling.
    document.addEventListener("pointerdown", pointerDownListener, true);
    return () => {
      cancelAnimationFrame(frame);
      window.removeEventListener("keydown", keyDownListener);
      document.removeEventListener("pointerdown", pointerDownListener, true);
    };
  }, []);

  return (
    <aside
      ref={panel}
      id="sleek-sidebar"
      aria-label="Navigation"
      className={mergeClasses(
        "fixed inset-y-2 left-2 z-40 overflow-hidden shadow-pop transition-[opacity,translate] duration-150 ease-out starting:-translate-x-2 starting:opacity-0",
        SURFACE_STYLE,
      )}
      style={{ width: PANEL_WIDTH }}
    >
      <SidebarPanel
        mode="float"
        openShortcuts={openShortcuts}
        onClose={() => onClose({ returnFocus: true })}
        onNavigate={() => onClose({ returnFocus: false })}
      />
    </aside>
  );
}
