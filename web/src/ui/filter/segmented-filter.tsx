/*
 * Renders a fieldset with one button per item, for a filter that has one current value. The
 * component keeps no state: the button whose item value equals `value` is marked as pressed, and a
 * click hands its item's value to `onChange`. The mark therefore moves only once the parent passes
 * the new value back.
 */
import { formatInteger } from "#shared/format.ts";
import { SEGMENT, SEGMENT_GROUP } from "../display/text-styles.ts";
import { mergeClasses } from "../merge-classes.ts";

export interface SegmentedFilterItem<Value extends string | null = string | null> {
  /** Null for the option that shows everything. */
  value: Value;
  label: string;
  /**
   * A count of 0 is still shown; only undefined leaves the number out.
   */
  count?: number;
  title?: string;
}

interface SegmentedFilterProps<Value extends string | null> {
  label: string;
  /**
   * The values must be unique, because they are the React keys. Null turns into the key "null", so
   * it would clash with that string.
   */
  items: readonly SegmentedFilterItem<Value>[];
  value: Value;
  /**
   * Also called when the active option is clicked, with the same value again.
   */
  onChange: (value: Value) => void;
  /** Hides the counts from screen readers. */
  hidesCounts?: boolean;
  className?: string;
}

/** A filter that shows all its options as buttons in a row. */
export const SegmentedFilter = <Value extends string | null>({
  label,
  items,
  value,
  onChange,
  hidesCounts,
  className,
}: SegmentedFilterProps<Value>) => (
  <fieldset
    aria-label={label}
    data-slot="segmented-filter"
    className={mergeClasses(
      SEGMENT_GROUP,
      "min-w-0 max-w-full overflow-x-auto [scrollbar-width:none]",
      className,
    )}
  >
    {items.map((item) => (
      <button
        key={item.value}
        type="button"
        title={item.title}
        aria-pressed={item.value === value}
        data-state={item.value === value ? "active" : undefined}
        onClick={() => onChange(item.value)}
        className={mergeClasses(SEGMENT, "shrink-0 focus-visible:-outline-offset-2")}
      >
        {item.label}
        {item.count !== undefined && (
          <span aria-hidden={hidesCounts} className="font-normal text-ink-3">
            {formatInteger(item.count)}
          </span>
        )}
      </button>
    ))}
  </fieldset>
);
