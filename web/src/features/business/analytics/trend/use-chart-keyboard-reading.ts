import { type KeyboardEvent, useState } from "react";
import { hasModifier } from "#ui/keyboard/page-keys.ts";

export const CHART_KEYS_HINT = "Use the left and right arrow keys to read each point.";

/** Lets the user select the points of a chart with the keyboard. */
export function useChartKeyboardReading(count: number) {
  const [chosen, choose] = useState<number | null>(null);
  const last = count - 1;
  const index = chosen === null || count === 0 ? null : Math.min(chosen, last);

  function onKeyDown(event: KeyboardEvent) {
    const targets: Partial<Record<string, number | null>> = {
      ArrowRight: index === null ? 0 : Math.min(index + 1, last),
      ArrowLeft: index === null ? last : Math.max(index - 1, 0),
      Home: 0,
      End: last,
      ...(index !== null && { Escape: null }),
    };
    const target = targets[event.key];
    if (count === 0 || target === undefined || hasModifier(event)) return;
    event.preventDefault();
    choose(target);
  }

  return { index, onKeyDown, clear: () => choose(null) };
}
