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
import { createStyledComponent } from "../create-styled-component.tsx";
import { hasModifier } from "../keyboard/page-keys.ts";
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from "./dropdown-menu.tsx";

interface MenuState {
  x: number;
  y: number;
  isOpenedByKeyboard: boolean;
  /** The element that gets the focus after the menu closes. */
  focusTarget: HTMLElement | null;
}

const SetMenuStateContext = createContext<(menuState: MenuState | null) => void>(() => {});
const MenuStateContext = createContext<MenuState | null>(null);

/**
 * A menu that opens with a right click. It is a dropdown menu at the pointer's position, so it can contain the same
 * items and submenus. Nothing is rendered until it opens, so every row of a long table can have one.
 */
export function ContextMenu({ children }: { children: ReactNode }) {
  const [menuState, setMenuState] = useState<MenuState | null>(null);
  return (
    <SetMenuStateContext value={setMenuState}>
      <MenuStateContext value={menuState}>{children}</MenuStateContext>
    </SetMenuStateContext>
  );
}

/** Opens the context menu of the area around an element, at the element's lower left corner. */
export function openContextMenuAt(
  element: Element,
  { isOpenedByKeyboard }: { isOpenedByKeyboard: boolean },
): void {
  const { left, bottom } = element.getBoundingClientRect();
  // Browsers send button 0 if the user presses the menu key.
  const position = { clientX: left, clientY: bottom, button: isOpenedByKeyboard ? 0 : RIGHT_BUTTON };
  element.dispatchEvent(
    new globalThis.MouseEvent("contextmenu", { bubbles: true, cancelable: true, ...position }),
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
  const setMenuState = use(SetMenuStateContext);
  const isOpen = use(MenuStateContext) !== null;

  function onContextMenu(event: MouseEvent<HTMLElement>): void {
    const { currentTarget: area, target, clientX: x, clientY: y } = event;
    // React events also bubble up from dialogs and popovers that are rendered inside the area. Ignore those.
    if (event.defaultPrevented || !(target instanceof Element) || !area.contains(target)) return;
    event.preventDefault();
    const focusTarget = area.hasAttribute("tabindex") ? area : target.closest<HTMLElement>("a,button");
    focusTarget?.focus({ preventScroll: true });
    setMenuState({ x, y, focusTarget, isOpenedByKeyboard: event.button !== RIGHT_BUTTON });
  }

  const Area = asChild ? Slot.Root : "div";
  return (
    <Area
      // With `asChild`, the child keeps its own `data-slot`, because its styles depend on it.
      {...(!asChild && { "data-slot": "context-menu-trigger" })}
      data-menu-open={isOpen || undefined}
      {...(!disabled && { onContextMenu, onKeyDown: openWithKeyboard })}
      {...attributes}
    />
  );
}

function openWithKeyboard(event: KeyboardEvent<HTMLElement>): void {
  const { key, target, currentTarget: area } = event;
  if (key !== "." || target !== area || hasModifier(event.nativeEvent)) return;
  if (!area.querySelector("[data-row-menu]")) openContextMenuAt(area, { isOpenedByKeyboard: true });
}

type ContentProps = ComponentProps<typeof DropdownMenuContent>;

export function ContextMenuContent(props: ContentProps) {
  const menuState = use(MenuStateContext);
  return menuState && <ContextMenuPanel menuState={menuState} {...props} />;
}

function ContextMenuPanel({
  menuState: { x, y, isOpenedByKeyboard, focusTarget },
  ...attributes
}: ContentProps & { menuState: MenuState }) {
  const setMenuState = use(SetMenuStateContext);
  const shouldFocusFirstItem = useRef(isOpenedByKeyboard);
  return (
    <DropdownMenu open onOpenChange={() => setMenuState(null)}>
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
          if (!shouldFocusFirstItem.current) return;
          shouldFocusFirstItem.current = false;
          menu.querySelector<HTMLElement>("[role^=menuitem]:not([data-disabled])")?.focus();
        }}
        onCloseAutoFocus={(event) => {
          event.preventDefault();
          // If the chosen menu item has opened something, leave the focus there.
          if (document.activeElement === document.body) focusTarget?.focus({ preventScroll: true });
        }}
        {...attributes}
      />
    </DropdownMenu>
  );
}

export const ContextMenuItem = createStyledComponent(DropdownMenuItem, "context-menu-item");
export const ContextMenuLabel = createStyledComponent(DropdownMenuLabel, "context-menu-label");
export const ContextMenuSeparator = createStyledComponent(DropdownMenuSeparator, "context-menu-separator");
