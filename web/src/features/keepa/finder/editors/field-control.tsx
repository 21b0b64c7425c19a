import type { KeepaFinderField, KeepaFinderValue } from "#core/api/records/keepa.ts";
import { InstantSelect } from "#ui/controls/native-select.tsx";
import { pasteAsList } from "#ui/controls/paste-as-list.ts";
import { hasInvalidInteger } from "#ui/controls/typed-number.ts";
import { blankToNull } from "#ui/controls/typed-text.ts";
import { FilterInput, FromTo } from "../../explorer/explorer-layout.tsx";
import { parseListField } from "../../finder-simple-filters.ts";
import { formatKeepaValue, KEEPA_UNIT_SUFFIXES, parseKeepaValue } from "../../keepa-values.ts";
import type { SetFilter } from "../use-product-finder.ts";
import { useFilterText } from "./use-filter-text.ts";

interface ControlProps {
  field: KeepaFinderField;
  value?: KeepaFinderValue;
  set: SetFilter;
}

export interface FinderFieldControlProps extends ControlProps {
  /** The lower and upper bounds, if the field is a range. */
  low?: KeepaFinderValue;
  high?: KeepaFinderValue;
}

export function FinderFieldControl({ low, high, ...control }: FinderFieldControlProps) {
  const { kind } = control.field;
  if (kind === "range") {
    return (
      <FromTo
        from={<Bound {...control} end="min" value={low} />}
        to={<Bound {...control} end="max" value={high} />}
      />
    );
  }
  if (kind === "flag") return <Flag {...control} />;
  if (kind === "text") return <Text {...control} />;
  return kind.endsWith("list") ? <List {...control} /> : null;
}

function Bound({ field: { name, label, unit }, end, value, set }: ControlProps & { end: "min" | "max" }) {
  const text = useFilterText(
    typeof value === "number" ? formatKeepaValue(unit, value) : "",
    (typed) => set(`${name}_${end === "min" ? "gte" : "lte"}`, parseKeepaValue(unit, typed)),
    (typed) => typed.trim() !== "" && parseKeepaValue(unit, typed) === null,
  );
  return (
    <FilterInput
      {...text}
      {...(unit === "minutes" && { type: "date", request: "Enter a full date" })}
      aria-label={`${label} ${end}imum`}
      placeholder={`${end} ${KEEPA_UNIT_SUFFIXES[unit] ?? ""}`.trim()}
    />
  );
}

const Flag = ({ field: { name, label }, value, set }: ControlProps) => (
  <InstantSelect
    aria-label={label}
    value={typeof value === "boolean" ? String(value) : ""}
    onChange={({ target }) => set(name, target.value ? target.value === "true" : null)}
  >
    <option value="">Any</option>
    <option value="true">Yes</option>
    <option value="false">No</option>
  </InstantSelect>
);

function Text({ field: { name, label }, value = "", set }: ControlProps) {
  return (
    <FilterInput
      {...useFilterText(String(value), (typed) => set(name, blankToNull(typed)))}
      inputMode="text"
      aria-label={label}
    />
  );
}

function List({ field: { name, label, kind }, value = [], set }: ControlProps) {
  const holdsTexts = kind === "text_list";
  const text = useFilterText(
    [value].flat().join(", "),
    (typed) => set(name, parseListField(kind, typed)),
    holdsTexts ? undefined : hasInvalidInteger,
  );
  return (
    <FilterInput
      {...text}
      request="Enter whole numbers, separated by commas"
      onPaste={pasteAsList}
      inputMode="text"
      aria-label={label}
      placeholder={holdsTexts ? "comma-separated" : "comma-separated numbers"}
    />
  );
}
