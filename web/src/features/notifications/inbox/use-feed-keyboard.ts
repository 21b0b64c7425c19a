import { type KeyboardEvent, useLayoutEffect, useRef, useState } from "react";
import { isShortcutKey, usePageKeys } from "#ui/keyboard/page-keys.ts";

type Options = Record<"onToggleRead" | "onOpen" | "onExpand", (index: number) => void> & {
  /**
   * Whether a row leaves the list when it's marked as read or unread. If so, the next key applies to the row after it,
   * even if the service hasn't responded yet.
   */
  removesMarkedRows: boolean;
};

interface ActiveRow {
  /** The rows in the list when this one became active. */
  keys: readonly string[];
  index: number;
}

/**
 * Finds the active row in the new list: the row itself, or else the next one that is still there, or else the same
 * position.
 */
function findActiveIndex({ keys: previousKeys, index }: ActiveRow, keys: readonly string[]): number {
  const nextKey = previousKeys.slice(index).find((key) => keys.includes(key));
  return nextKey === undefined ? Math.min(index, keys.length - 1) : keys.indexOf(nextKey);
}

/** Gives all rows a single tab stop, and handles the keys for moving through them and acting on them. */
export function useFeedKeyboard(
  keys: readonly string[],
  { onToggleRead, onOpen, onExpand, removesMarkedRows }: Options,
) {
  const listRef = useRef<HTMLDivElement>(null);
  const [activeRow, setActiveRow] = useState<ActiveRow>({ keys: [], index: 0 });
  const activeIndex = findActiveIndex(activeRow, keys);
  // Until a row has had the focus, the first one stays active, even if new ones arrive above it.
  const hasHadFocus = activeRow.keys.length > 0;
  const haveRowsChanged = keys.length > 0 && keys.join() !== activeRow.keys.join();
  if (hasHadFocus && haveRowsChanged) setActiveRow({ keys, index: activeIndex });

  const focusRow = (index: number) =>
    listRef.current?.querySelectorAll<HTMLElement>("[data-feed-row]")[index]?.focus();
  const focusedElement = useRef<Element | null>(null);
  useLayoutEffect(() => {
    const hasFocusedRowLeft = focusedElement.current?.isConnected === false;
    if (hasFocusedRowLeft && document.activeElement === document.body) focusRow(activeIndex);
  });
  const focusActiveRow = () => focusRow(activeIndex);
  usePageKeys({ j: focusActiveRow, k: focusActiveRow });

  function onKeyDown(event: KeyboardEvent): void {
    const { target } = event;
    // Ignore keys from a row's menu, because their events also bubble up to here.
    if (
      !isShortcutKey(event.nativeEvent) ||
      !(target instanceof Element) ||
      !listRef.current?.contains(target)
    )
      return;
    const focusNext = () => focusRow(activeIndex + 1);
    const focusPrevious = () => focusRow(activeIndex - 1);
    const openActive = () => onOpen(activeIndex);
    const actions: Partial<Record<string, () => void>> = {
      j: focusNext,
      k: focusPrevious,
      e() {
        onToggleRead(activeIndex);
        if (removesMarkedRows) focusNext();
      },
      x: () => onExpand(activeIndex),
      ...(target.matches("[data-feed-row]") && {
        ArrowDown: focusNext,
        ArrowUp: focusPrevious,
        Home: () => focusRow(0),
        End: () => focusRow(keys.length - 1),
        Enter: openActive,
        o: openActive,
      }),
    };
    const action = actions[event.key];
    if (!action) return;
    event.preventDefault();
    action();
  }

  return {
    listProps: { ref: listRef, onKeyDown },
    getRowProps: (key: string) => ({
      "data-feed-row": "",
      tabIndex: keys[activeIndex] === key ? 0 : -1,
      onFocus({ target }: { target: Element }) {
        focusedElement.current = target;
        setActiveRow({ keys, index: keys.indexOf(key) });
      },
      onBlur() {
        focusedElement.current = null;
      },
    }),
  };
}
