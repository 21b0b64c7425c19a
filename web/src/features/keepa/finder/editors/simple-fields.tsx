import type { ComponentProps } from "react";
import type { KeepaFinderSelection } from "#core/api/records/keepa.ts";
import { InstantSelect } from "#ui/controls/native-select.tsx";
import { pasteAsList } from "#ui/controls/paste-as-list.ts";
import type { UnitInput } from "#ui/controls/unit-input.tsx";
import { FilterInput, FromTo, RAIL_LABEL, RailField } from "../../explorer/explorer-layout.tsx";
import {
  amazonFilterState,
  isBadSimpleText,
  type SimpleFilter,
  simpleFilterText,
} from "../../finder-simple-filters.ts";
import { useFilterText } from "./use-filter-text.ts";

interface Filters {
  sel: KeepaFinderSelection;
  onSet: (filter: SimpleFilter, text: string) => void;
}

interface FinderSimpleFieldProps
  extends Filters,
    Pick<ComponentProps<typeof UnitInput>, "placeholder" | "prefix" | "suffix"> {
  filter: SimpleFilter;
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
  ...marks
}: FinderSimpleFieldProps) {
  const field = useFilterText(
    simpleFilterText(filter, sel),
    (text) => onSet(filter, text),
    (text) => isBadSimpleText(filter, text),
  );
  const input = (
    <FilterInput
      {...marks}
      {...field}
      aria-label={label}
      {...(filter === "brands" ? { inputMode: "text", onPaste: pasteAsList } : { inputMode: "decimal" })}
      onKeyDown={(event) => event.key === "Enter" && field.onBlur(event)}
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

export const CoreFilters = (filters: Filters) => (
  <div className="grid gap-x-4 gap-y-3 @xl:grid-cols-3 @5xl:grid-cols-[1.4fr_1fr_1fr_1fr_1.1fr]">
    <fieldset className="min-w-0">
      <legend className={`${RAIL_LABEL} mb-1.5`}>Buy Box price</legend>
      <FromTo
        from={
          <FinderSimpleField
            {...filters}
            filter="priceMin"
            label="Lowest price"
            hideLabel
            placeholder="min"
            prefix="$"
          />
        }
        to={
          <FinderSimpleField
            {...filters}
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
      {...filters}
      filter="soldMin"
      label="Bought in past month, at least"
      short="Bought / month, at least"
      placeholder="e.g. 300"
      suffix="/ mo"
    />
    <FinderSimpleField
      {...filters}
      filter="topPctMax"
      label="Sales rank in the top … % of its category"
      short="Top % of its category"
      placeholder="e.g. 2"
      suffix="%"
    />
    <FinderSimpleField {...filters} filter="fbaMax" label="FBA sellers, at most" placeholder="e.g. 5" />
    <RailField label="Amazon on the listing">
      <InstantSelect
        aria-label="Amazon on the listing"
        value={amazonFilterState(filters.sel)}
        onChange={({ target }) => filters.onSet("amazon", target.value)}
      >
        <option value="">Any</option>
        <option value="no">Amazon not selling</option>
        <option value="yes">Amazon selling</option>
      </InstantSelect>
    </RailField>
  </div>
);
