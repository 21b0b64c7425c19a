/*
 * Tracks which chart point the user is reading, and moves it with the arrow keys, Home, End and
 * Escape. The index is null while no point is selected.
 */
import { type KeyboardEvent, useState } from "react";
import { hasModifier } from "#ui/keyboard/page-keys.ts";

export const CHART_KEYS_HINT = "Use the left and right arrow keys to read each point.";

/** Lets the user select the points of a chart with the keyboard. */
export function useChartKeyboardReading(pointCount: number) {
  const [selectedIndex, setSelectedIndex] = useState<number | null>(null);
  const lastIndex = pointCount - 1;
  // Clamps on each render, because the chart can get fewer points after a selection. Index 9
  // becomes 4 when only 5 points remain.
  const index = selectedIndex === null || pointCount === 0 ? null : Math.min(selectedIndex, lastIndex);

  function onKeyDown(event: KeyboardEvent) {
    const indexByKey: Partial<Record<string, number | null>> = {
      ArrowRight: index === null ? 0 : Math.min(index + 1, lastIndex),
      ArrowLeft: index === null ? lastIndex : Math.max(index - 1, 0),
      Home: 0,
      End: lastIndex,
      ...(index !== null && { Escape: null }),
    };
    const nextIndex = indexByKey[event.key];
    // Undefined means that the key isn't handled, while null clears the selection. Without a
    // selection, Escape keeps its default behavior.
    if (pointCount === 0 || nextIndex === undefined || hasModifier(event)) return;
    event.preventDefault();
    setSelectedIndex(nextIndex);
  }

  return { index, onKeyDown, clear: () => setSelectedIndex(null) };
}
