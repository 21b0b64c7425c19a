import { Slot } from "radix-ui";
import {
  type ComponentProps,
  createContext,
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
  use,
  useRef,
  useState,
} from "react";
import { createPortal } from "react-dom";
import { hasModifier } from "../keyboard/page-keys.ts";
import { slotted } from "../slotted.tsx";
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from "./dropdown-menu.tsx";

interface Opening {
  x: number;
  y: number;
  byKey: boolean;
  /** The element that gets the focus after the menu closes. */
  home: HTMLElement | null;
}

const SetOpening = createContext<(opening: Opening | null) => void>(() => {});
const CurrentOpening = createContext<Opening | null>(null);

/**
 * A menu that opens with a right click. It is a dropdown menu at the pointer's position, so it can contain the same
 * items and submenus. Nothing is rendered until it opens, so every row of a long table can have one.
 */
export function ContextMenu({ children }: { children: ReactNode }) {
  const [opening, setOpening] = useState<Opening | null>(null);
  return (
    <SetOpening value={setOpening}>
      <CurrentOpening value={opening}>{children}</CurrentOpening>
    </SetOpening>
  );
}

/** Opens the context menu of the area around an element, at the element's lower left corner. */
export function openContextMenuAt(element: Element, byKey: boolean): void {
  const { left, bottom } = element.getBoundingClientRect();
  const place = { clientX: left, clientY: bottom, button: byKey ? 0 : RIGHT_BUTTON };
  element.dispatchEvent(
    new globalThis.MouseEvent("contextmenu", { bubbles: true, cancelable: true, ...place }),
  );
}

const RIGHT_BUTTON = 2;

interface TriggerProps extends ComponentProps<"div"> {
  asChild?: boolean;
  disabled?: boolean;
}

/**
 * The area where a right click opens the menu, usually a table row with `asChild`. In a row without a menu button, "."
 * opens it too.
 */
export function ContextMenuTrigger({ asChild, disabled, ...attributes }: TriggerProps) {
  const setOpening = use(SetOpening);
  const isOpen = use(CurrentOpening) !== null;

  function onContextMenu(event: MouseEvent<HTMLElement>): void {
    const { currentTarget: area, target, clientX: x, clientY: y } = event;
    // React events also bubble up from dialogs and popovers that are rendered inside the area. Ignore those.
    if (event.defaultPrevented || !(target instanceof Element) || !area.contains(target)) return;
    event.preventDefault();
    const home = area.hasAttribute("tabindex") ? area : target.closest<HTMLElement>("a,button");
    home?.focus({ preventScroll: true });
    setOpening({ x, y, home, byKey: event.button !== RIGHT_BUTTON });
  }

  const Area = asChild ? Slot.Root : "div";
  return (
    <Area
      // With `asChild`, the child keeps its own `data-slot`, because its styles depend on it.
      {...(!asChild && { "data-slot": "context-menu-trigger" })}
      data-menu-open={isOpen || undefined}
      {...(!disabled && { onContextMenu, onKeyDown: openByKey })}
      {...attributes}
    />
  );
}

function openByKey(event: KeyboardEvent<HTMLElement>): void {
  const { key, target, currentTarget: area } = event;
  if (key !== "." || target !== area || hasModifier(event.nativeEvent)) return;
  if (!area.querySelector("[data-row-menu]")) openContextMenuAt(area, true);
}

type ContentProps = ComponentProps<typeof DropdownMenuContent>;

export function ContextMenuContent(props: ContentProps) {
  const opening = use(CurrentOpening);
  return opening && <OpenMenu opening={opening} {...props} />;
}

function OpenMenu({ opening: { x, y, byKey, home }, ...attributes }: ContentProps & { opening: Opening }) {
  const setOpening = use(SetOpening);
  const startsOnEntry = useRef(byKey);
  return (
    <DropdownMenu open onOpenChange={() => setOpening(null)}>
      {createPortal(
        <DropdownMenuTrigger asChild aria-controls={undefined}>
          <span aria-hidden="true" className="fixed" style={{ left: x, top: y }} />
        </DropdownMenuTrigger>,
        document.body,
      )}
      <DropdownMenuContent
        data-slot="context-menu-content"
        aria-labelledby={undefined}
        sideOffset={2}
        onFocus={({ currentTarget: menu }) => {
          if (!startsOnEntry.current) return;
          startsOnEntry.current = false;
          menu.querySelector<HTMLElement>("[role^=menuitem]:not([data-disabled])")?.focus();
        }}
        onCloseAutoFocus={(event) => {
          event.preventDefault();
          // If the chosen menu item has opened something, leave the focus there.
          if (document.activeElement === document.body) home?.focus({ preventScroll: true });
        }}
        {...attributes}
      />
    </DropdownMenu>
  );
}

export const ContextMenuItem = slotted(DropdownMenuItem, "context-menu-item");
export const ContextMenuLabel = slotted(DropdownMenuLabel, "context-menu-label");
export const ContextMenuSeparator = slotted(DropdownMenuSeparator, "context-menu-separator");
