/*
 * Provides the inputs for the simple filters and the grid of core filters made from them. Each
 * input derives its text from the selection and returns text through `onSet`, so the selection
 * stays the single source of the saved values. `useFilterText` holds what the user is typing until
 * blur or Enter. The Amazon select has no such draft and saves on change.
 */
import type { ComponentProps } from "react";
import type { KeepaFinderSelection } from "#core/api/records/keepa.ts";
import { InstantSelect } from "#ui/controls/native-select.tsx";
import { pasteAsList } from "#ui/controls/paste-as-list.ts";
import type { UnitInput } from "#ui/controls/unit-input.tsx";
import { FILTER_LABEL_CLASS, FilterInput, RailField, RangeFields } from "../../explorer/explorer-layout.tsx";
import {
  amazonFilterState,
  isInvalidFilterText,
  type SimpleFilter,
  simpleFilterText,
} from "../../finder-simple-filters.ts";
import { useFilterText } from "./use-filter-text.ts";

interface FilterProps {
  sel: KeepaFinderSelection;
  /**
   * Takes text for numeric filters too. The Amazon select passes "no", "yes", or an empty text for
   * “Any”.
   */
  onSet: (filter: SimpleFilter, text: string) => void;
}

interface FinderSimpleFieldProps
  extends FilterProps,
    Pick<ComponentProps<typeof UnitInput>, "placeholder" | "prefix" | "suffix"> {
  filter: SimpleFilter;
  /**
   * Also the input's accessible name, even when `short` is shown or the label is hidden.
   */
  label: string;
  /** Shown instead of the label. */
  short?: string;
  hint?: string;
  hideLabel?: boolean;
}

export function FinderSimpleField({
  filter,
  label,
  short,
  hint,
  hideLabel,
  sel,
  onSet,
  ...unitProps
}: FinderSimpleFieldProps) {
  // The saved text is derived again on each render. If the selection changes elsewhere, say from
  // 60 to 70 by a preset, a draft that started from “60” is dropped and the input shows “70”.
  const textProps = useFilterText(
    simpleFilterText(filter, sel),
    (text) => onSet(filter, text),
    (text) => isInvalidFilterText(filter, text),
  );
  // Enter calls the blur handler without moving the focus; that works because the handler reads
  // `currentTarget`, which is the input for both events. When the user later leaves the field, its
  // text equals the saved text, so it isn't saved twice.
  const input = (
    <FilterInput
      {...unitProps}
      {...textProps}
      aria-label={label}
      {...(filter === "brands" ? { inputMode: "text", onPaste: pasteAsList } : { inputMode: "decimal" })}
      // Pressing Enter saves the text, like leaving the field.
      onKeyDown={(event) => event.key === "Enter" && textProps.onBlur(event)}
    />
  );
  return hideLabel ? (
    input
  ) : (
    <RailField label={short ?? label} hint={hint}>
      {input}
    </RailField>
  );
}

/**
 * The two price inputs hide their labels because the legend names the pair; their `label` still
 * tells them apart for screen readers.
 */
export const CoreFilters = (filterProps: FilterProps) => (
  <div className="grid gap-x-4 gap-y-3 @xl:grid-cols-3 @5xl:grid-cols-[1.4fr_1fr_1fr_1fr_1.1fr]">
    <fieldset className="min-w-0">
      <legend className={`${FILTER_LABEL_CLASS} mb-1.5`}>Buy Box price</legend>
      <RangeFields
        from={
          <FinderSimpleField
            {...filterProps}
            filter="priceMin"
            label="Lowest price"
            hideLabel
            placeholder="min"
            prefix="$"
          />
        }
        to={
          <FinderSimpleField
            {...filterProps}
            filter="priceMax"
            label="Highest price"
            hideLabel
            placeholder="max"
            prefix="$"
          />
        }
      />
    </fieldset>
    <FinderSimpleField
      {...filterProps}
      filter="soldMin"
      label="Bought in past month, at least"
      short="Bought / month, at least"
      placeholder="e.g. 300"
      suffix="/ mo"
    />
    <FinderSimpleField
      {...filterProps}
      filter="topPctMax"
      label="Sales rank in the top … % of its category"
      short="Top % of its category"
      placeholder="e.g. 2"
      suffix="%"
    />
    <FinderSimpleField {...filterProps} filter="fbaMax" label="FBA sellers, at most" placeholder="e.g. 5" />
    <RailField label="Amazon on the listing">
      <InstantSelect
        aria-label="Amazon on the listing"
        value={amazonFilterState(filterProps.sel)}
        onChange={({ target }) => filterProps.onSet("amazon", target.value)}
      >
        <option value="">Any</option>
        <option value="no">Amazon not selling</option>
        <option value="yes">Amazon selling</option>
      </InstantSelect>
    </RailField>
  </div>
);
