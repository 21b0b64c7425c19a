/*
 * Shows the editable settings of a price drop scan and reports each edit to its parent, which owns
 * them. Text fields pass on exactly what was typed, together with a flag that marks text the
 * request can't use. The minimum drop is the exception: it's corrected in place before it's
 * reported. Options for the price type are matched by index, so they have to follow the order of
 * the shared list.
 */
import type { ChangeEvent, ReactNode } from "react";
import { isUnreadableCost } from "#features/profit/product-helpers.ts";
import { Checkbox } from "#ui/controls/checkbox.tsx";
import { Label } from "#ui/controls/label.tsx";
import { InstantSelect } from "#ui/controls/native-select.tsx";
import { UnitInput } from "#ui/controls/unit-input.tsx";
import {
  ExplorerFilterRail,
  FILTER_LABEL_CLASS,
  FilterInput,
  FilterNote,
  RailField,
  RangeFields,
} from "../explorer/explorer-layout.tsx";
import { isInvalidFilterNumber } from "../filter-number.ts";
import { PRICE_TYPES, type ScanSettings } from "./scan-settings.ts";

interface ScanSettingsPanelProps {
  /**
   * The input values come from here, so an edit only remains visible if the parent stores it.
   */
  settings: ScanSettings;
  /**
   * Carries just the changed field, to be merged over the existing settings.
   */
  onChange: (change: Partial<ScanSettings>) => void;
  /**
   * Placed among the fields as it is; its disabled and loading states are the parent's concern.
   */
  button: ReactNode;
}

export function ScanSettingsPanel({ settings, onChange, button }: ScanSettingsPanelProps) {
  // Pairs a setting with its validity check. The check runs on every render against the stored
  // text, so the mark disappears as soon as the text is corrected. Invalid text isn't blocked
  // here, which lets people pass through unfinished input.
  const getInputProps = (
    name: "max_rank" | "min_price" | "max_price",
    isInvalidText: (text: string) => boolean,
  ) => ({
    value: settings[name],
    isInvalid: isInvalidText(settings[name]),
    onChange: ({ target }: ChangeEvent<HTMLInputElement>) => onChange({ [name]: target.value }),
  });
  // Prices are sent as typed, so reject text such as "1k", which the service doesn't accept.
  const getPriceProps = (name: "min_price" | "max_price") => getInputProps(name, isUnreadableCost);

  // Unlike the other number fields, this one has no empty state that could mean "no limit", so it
  // must always contain a number.
  function changeDrop({ target }: ChangeEvent<HTMLInputElement>): void {
    // Number("") and Number(" ") are both 0, so the zero check below also covers a cleared field.
    // Letters give NaN, which the finite check catches.
    const drop = Number(target.value);
    if (drop === 0 || !Number.isFinite(drop)) {
      // The drop can't be zero or empty. Select the "1", so that the next digit replaces it.
      target.value = "1";
      // Without the selection, clearing the field and typing 5 would produce "15" instead of "5".
      target.select();
    }
    // Must come after the correction. Passing on the text from before it would store an empty
    // drop, which would be converted to 0 for the request.
    onChange({ min_drop_pct: target.value });
  }

  return (
    <ExplorerFilterRail
      title="Scan settings"
      description="Runs with these settings, and again when you change one."
    >
      <RailField label="Price to watch">
        <InstantSelect
          aria-label="Price to watch"
          value={settings.price_type}
          onChange={({ target }) => onChange({ price_type: PRICE_TYPES[target.selectedIndex]!.type })}
        >
          {PRICE_TYPES.map(({ type, label }) => (
            <option key={type} value={type}>
              {label}
            </option>
          ))}
        </InstantSelect>
      </RailField>
      <RailField label="Drop of at least">
        <UnitInput
          aria-label="Minimum drop %"
          inputMode="numeric"
          suffix="%"
          value={settings.min_drop_pct}
          onChange={changeDrop}
        />
      </RailField>
      <RailField label="Sales rank, at most">
        <FilterInput
          aria-label="Max sales rank"
          inputMode="numeric"
          placeholder="e.g. 100000"
          {...getInputProps("max_rank", (text) => isInvalidFilterNumber(text, "count"))}
        />
      </RailField>
      <fieldset className="min-w-0">
        <legend className={`${FILTER_LABEL_CLASS} mb-1.5`}>Price</legend>
        <RangeFields
          from={
            <FilterInput
              aria-label="Price from"
              prefix="$"
              placeholder="min"
              {...getPriceProps("min_price")}
            />
          }
          to={
            <FilterInput aria-label="Price to" prefix="$" placeholder="max" {...getPriceProps("max_price")} />
          }
        />
      </fieldset>
      <Label className="h-field self-end">
        <Checkbox
          checked={settings.near_low}
          onCheckedChange={(checked) => onChange({ near_low: checked === true })}
        />
        At a 90-day low
      </Label>
      <div className="grid self-end">{button}</div>
      <FilterNote>
        A drop on Amazon can still leave you no profit: check a retailer price, the fees and your eligibility
        before it becomes a lead.
      </FilterNote>
    </ExplorerFilterRail>
  );
}
