/*
 * Renders the scan settings as a rail of filter fields without keeping any state. Values come in
 * through the settings, and each edit goes out as a change of one field, still as typed text for
 * the number fields. The price type is looked up by the position of the selected option, so the
 * options must be rendered in the order of the price type list. The scan button is supplied by the
 * parent.
 */
import type { ChangeEvent, ReactNode } from "react";
import { isUnreadableCost } from "#features/profit/product-helpers.ts";
import { Checkbox } from "#ui/controls/checkbox.tsx";
import { Label } from "#ui/controls/label.tsx";
import { InstantSelect } from "#ui/controls/native-select.tsx";
import { UnitInput } from "#ui/controls/unit-input.tsx";
import {
  ExplorerFilterRail,
  FilterInput,
  FromTo,
  RAIL_LABEL,
  RailField,
  RailNote,
} from "../explorer/explorer-layout.tsx";
import { isUnreadableNumber } from "../filter-number.ts";
import { PRICE_TYPES, type ScanSettings } from "./scan-settings.ts";

interface ScanRailProps {
  settings: ScanSettings;
  /**
   * Receives only the field that changed. The owner has to merge it into the current settings, or
   * the others are lost.
   */
  onChange: (change: Partial<ScanSettings>) => void;
  button: ReactNode;
}

export function ScanRail({ settings, onChange, button }: ScanRailProps) {
  // Builds the props that the rank and price inputs share. Refused text is still stored and shown,
  // so that people can correct it; the check only marks the field.
  const typed = (name: "max_rank" | "min_price" | "max_price", isUnreadable: (text: string) => boolean) => ({
    value: settings[name],
    isRefused: isUnreadable(settings[name]),
    // The computed key makes one handler work for three fields: typing in the maximum price sends
    // { max_price: "25" }.
    onChange: ({ target }: ChangeEvent<HTMLInputElement>) => onChange({ [name]: target.value }),
  });
  // Prices are sent as typed, so reject text such as "1k", which the service doesn't accept.
  const price = (name: "min_price" | "max_price") => typed(name, isUnreadableCost);

  // Keeps the minimum drop usable at each keystroke, since it's converted to a plain number for
  // the request.
  function changeDrop({ target }: ChangeEvent<HTMLInputElement>): void {
    // An empty field converts to 0 and letters to NaN, both of which are falsy. The second check
    // catches "Infinity", which is truthy.
    if (!(Number(target.value) && Number.isFinite(Number(target.value)))) {
      // The drop can't be zero or empty. Select the "1", so that the next digit replaces it.
      target.value = "1";
      // Clearing "20" leaves a selected "1", and typing 3 then gives "3" rather than "13".
      target.select();
    }
    // Reads the field again after the possible correction, so the settings hold the "1" that is on
    // screen.
    onChange({ min_drop_pct: target.value });
  }

  return (
    <ExplorerFilterRail title="Scan settings" line="Runs with these settings, and again when you change one.">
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
          {...typed("max_rank", isUnreadableNumber)}
        />
      </RailField>
      <fieldset className="min-w-0">
        <legend className={`${RAIL_LABEL} mb-1.5`}>Price</legend>
        <FromTo
          from={<FilterInput aria-label="Price from" prefix="$" placeholder="min" {...price("min_price")} />}
          to={<FilterInput aria-label="Price to" prefix="$" placeholder="max" {...price("max_price")} />}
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
      <RailNote>
        A drop on Amazon can still leave you no profit: check a retailer price, the fees and your eligibility
        before it becomes a lead.
      </RailNote>
    </ExplorerFilterRail>
  );
}
