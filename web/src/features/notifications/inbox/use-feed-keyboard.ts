import { type KeyboardEvent, useLayoutEffect, useRef, useState } from "react";
import { isFreeKey, usePageKeys } from "#ui/keyboard/page-keys.ts";

type Options = Record<"onToggleRead" | "onOpen" | "onExpand", (index: number) => void> & {
  /**
   * Whether a row leaves the list when it's marked as read or unread. If so, the next key applies to the row after it,
   * even if the service hasn't responded yet.
   */
  isClearing: boolean;
};

interface Place {
  /** The rows in the list when this one became active. */
  keys: readonly string[];
  index: number;
}

/**
 * Finds the active row in the new list: the row itself, or else the next one that is still there, or else the same
 * position.
 */
function follow({ keys: before, index }: Place, keys: readonly string[]): number {
  const heir = before.slice(index).find((key) => keys.includes(key));
  return heir === undefined ? Math.min(index, keys.length - 1) : keys.indexOf(heir);
}

/** Gives all rows a single tab stop, and handles the keys for moving through them and acting on them. */
export function useFeedKeyboard(
  keys: readonly string[],
  { onToggleRead, onOpen, onExpand, isClearing }: Options,
) {
  const list = useRef<HTMLDivElement>(null);
  const [place, setPlace] = useState<Place>({ keys: [], index: 0 });
  const active = follow(place, keys);
  // Until a row has had the focus, the first one stays active, even if new ones arrive above it.
  if (place.keys.length > 0 && keys.length > 0 && keys.join() !== place.keys.join())
    setPlace({ keys, index: active });

  const focusRow = (index: number) =>
    list.current?.querySelectorAll<HTMLElement>("[data-feed-row]")[index]?.focus();
  const focused = useRef<Element | null>(null);
  useLayoutEffect(() => {
    if (focused.current?.isConnected === false && document.activeElement === document.body) focusRow(active);
  });
  const enter = () => focusRow(active);
  usePageKeys({ j: enter, k: enter });

  function onKeyDown(event: KeyboardEvent): void {
    const { target } = event;
    // Ignore keys from a row's menu, because their events also bubble up to here.
    if (!isFreeKey(event.nativeEvent) || !(target instanceof Element) || !list.current?.contains(target))
      return;
    const [next, previous, open] = [
      () => focusRow(active + 1),
      () => focusRow(active - 1),
      () => onOpen(active),
    ];
    const actions: Partial<Record<string, () => void>> = {
      j: next,
      k: previous,
      e() {
        onToggleRead(active);
        if (isClearing) next();
      },
      x: () => onExpand(active),
      ...(target.matches("[data-feed-row]") && {
        ArrowDown: next,
        ArrowUp: previous,
        Home: () => focusRow(0),
        End: () => focusRow(keys.length - 1),
        Enter: open,
        o: open,
      }),
    };
    const action = actions[event.key];
    if (!action) return;
    event.preventDefault();
    action();
  }

  return {
    listProps: { ref: list, onKeyDown },
    rowProps: (key: string) => ({
      "data-feed-row": "",
      tabIndex: keys[active] === key ? 0 : -1,
      onFocus({ target }: { target: Element }) {
        focused.current = target;
        setPlace({ keys, index: keys.indexOf(key) });
      },
      onBlur() {
        focused.current = null;
      },
    }),
  };
}
