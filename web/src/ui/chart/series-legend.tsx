/*
 * Draws a chart's legend as a list of entries, each with a line sample and a label. It holds no
 * state: visibility comes in with the items, and clicks and highlights go out through the
 * callbacks, so the parent must pass changed items before a click has a visible effect.
 */
import type { SeriesStyle } from "./chart-style.tsx";

interface SeriesSwatchProps {
  style: SeriesStyle;
  /**
   * Fades the sample to 35% opacity, which the legend uses for hidden series.
   */
  muted?: boolean;
}

/** A short sample of a series' line. */
export const SeriesSwatch = ({ style, muted }: SeriesSwatchProps) => (
  <svg width="18" height="8" aria-hidden="true" opacity={muted ? 0.35 : undefined} className="shrink-0">
    <line
      x1="1"
      x2="17"
      y1="4"
      y2="4"
      stroke={style.color}
      strokeWidth={Math.max(1.5, style.width)}
      strokeDasharray={style.dash}
      strokeLinecap="round"
    />
  </svg>
);

interface SeriesToggleLegendProps {
  items: readonly { key: string; label: string; style: SeriesStyle; isVisible: boolean }[];
  /**
   * Without this, the entries are plain text. Highlighting then stops too, because its handlers
   * are on the button.
   */
  onToggle?: (key: string) => void;
  /** Called with the entry's key when the pointer or focus enters it, and with null when it leaves. */
  onHighlight?: (key: string | null) => void;
}

export function SeriesToggleLegend({ items, onToggle, onHighlight }: SeriesToggleLegendProps) {
  // Disables the button of the last visible series, so that a click can't hide it. It still shows
  // as pressed.
  const isOnlyOneVisible = items.filter(({ isVisible }) => isVisible).length === 1;
  return (
    <ul aria-label="Chart legend" className="flex flex-wrap gap-x-1 text-label text-ink-2">
      {items.map(({ key, label, style, isVisible }) => {
        const entry = (
          <>
            <SeriesSwatch style={style} muted={!isVisible} />
            <span className={isVisible ? undefined : "text-ink-3"}>{label}</span>
          </>
        );
        // Goes on the button if there is one and otherwise on the list item, so that both forms
        // have the same size and spacing.
        const entryClass = "flex h-6 items-center gap-1.5 rounded-tag px-1.5";
        return (
          <li key={key} className={onToggle ? undefined : entryClass}>
            {onToggle ? (
              <button
                type="button"
                aria-pressed={isVisible}
                title={`${isVisible ? "Hide" : "Show"} ${label}`}
                disabled={isVisible && isOnlyOneVisible}
                onClick={() => onToggle(key)}
                onPointerEnter={() => onHighlight?.(key)}
                onPointerLeave={() => onHighlight?.(null)}
                onFocus={() => onHighlight?.(key)}
                onBlur={() => onHighlight?.(null)}
                className={`${entryClass} outline-focus focus-visible:outline-2 enabled:hover:bg-hover`}
              >
                {entry}
              </button>
            ) : (
              entry
            )}
          </li>
        );
      })}
    </ul>
  );
}
