import { type KeyboardEvent, useLayoutEffect, useRef, useState } from "react";
import { isFreeKey, usePageKeys } from "#ui/keyboard/page-keys.ts";

type Options = Record<"onToggleRead" | "onOpen" | "onExpand", (index: number) => void> & {
  /** A row that is marked leaves the list, so the next key is for the row after it, however slow the service. */
  isClearing: boolean;
};

interface Place {
  /** The rows as they were when the place was taken. */
  keys: readonly string[];
  index: number;
}

/** The active row among other rows: itself, else the next that stays, else the same position. */
function follow({ keys: before, index }: Place, keys: readonly string[]): number {
  const heir = before.slice(index).find((key) => keys.includes(key));
  return heir === undefined ? Math.min(index, keys.length - 1) : keys.indexOf(heir);
}

/** One tab stop for all rows, and the keys that work through them. */
export function useFeedKeyboard(
  keys: readonly string[],
  { onToggleRead, onOpen, onExpand, isClearing }: Options,
) {
  const list = useRef<HTMLDivElement>(null);
  const [place, setPlace] = useState<Place>({ keys: [], index: 0 });
  const active = follow(place, keys);
  // Until a row has had the focus, the first one is active, whatever arrives above it.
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
    // The keys of a row's menu come by here too.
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
