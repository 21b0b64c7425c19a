/*
 * Renders the input that suits a catalog field's kind and turns what is entered into a filter
 * value. FinderFieldControl picks the control, and each control formats the stored value as text
 * and reports changes through the shared set function. A range is stored as two filters with the
 * suffixes _gte and _lte, while the other kinds use the field's plain name. Text that can't be
 * read is kept apart from empty text, so that the input can show an error.
 */
import type { KeepaFinderField, KeepaFinderValue } from "#core/api/records/keepa.ts";
import { InstantSelect } from "#ui/controls/native-select.tsx";
import { pasteAsList } from "#ui/controls/paste-as-list.ts";
import { getAmbiguityError, hasInvalidInteger } from "#ui/controls/typed-number.ts";
import { blankToNull } from "#ui/controls/typed-text.ts";
import { FilterInput, RangeFields } from "../../explorer/explorer-layout.tsx";
import { parseListField } from "../../finder-simple-filters.ts";
import { formatKeepaValue, KEEPA_UNIT_SUFFIXES, parseKeepaValue } from "../../keepa-values.ts";
import type { SetFilter } from "../use-product-finder.ts";
import { useFilterText } from "./use-filter-text.ts";

/**
 * A range ignores value here, because each of its inputs gets its own bound instead.
 */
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

export function FinderFieldControl({ low, high, ...controlProps }: FinderFieldControlProps) {
  const { kind } = controlProps.field;
  if (kind === "range") {
    return (
      <RangeFields
        from={<BoundInput {...controlProps} bound="min" value={low} />}
        to={<BoundInput {...controlProps} bound="max" value={high} />}
      />
    );
  }
  if (kind === "flag") return <FlagSelect {...controlProps} />;
  if (kind === "text") return <TextInput {...controlProps} />;
  // Covers text_list as well as number lists such as int_list. An unknown kind renders nothing.
  return kind.endsWith("list") ? <ListInput {...controlProps} /> : null;
}

function BoundInput({
  field: { name, label, unit },
  bound,
  value,
  set,
}: ControlProps & { bound: "min" | "max" }) {
  // Parsing gives null for unreadable text, so the last function tells that apart from a blank
  // field, which is valid. It also rejects a price in cents that could be read in two ways.
  const inputProps = useFilterText(
    typeof value === "number" ? formatKeepaValue(unit, value) : "",
    (text) => set(`${name}_${bound === "min" ? "gte" : "lte"}`, parseKeepaValue(unit, text)),
    (text) =>
      text.trim() !== "" &&
      (parseKeepaValue(unit, text) === null || (unit === "cents" && getAmbiguityError(text) !== undefined)),
  );
  return (
    <FilterInput
      {...inputProps}
      {...(unit === "minutes" && { type: "date", errorMessage: "Enter a full date" })}
      aria-label={`${label} ${bound === "min" ? "minimum" : "maximum"}`}
      placeholder={`${bound} ${KEEPA_UNIT_SUFFIXES[unit] ?? ""}`.trim()}
    />
  );
}

/**
 * The select works with strings, so "" stands for no filter and is sent as null. False is a filter
 * of its own and must not be treated as empty.
 */
const FlagSelect = ({ field: { name, label }, value, set }: ControlProps) => (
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

function TextInput({ field: { name, label }, value = "", set }: ControlProps) {
  return (
    <FilterInput
      {...useFilterText(String(value), (text) => set(name, blankToNull(text)))}
      inputMode="text"
      aria-label={label}
    />
  );
}

/**
 * Accepts a single value as well as an array, since both are flattened into one comma-separated
 * text.
 */
function ListInput({ field: { name, label, kind }, value = [], set }: ControlProps) {
  const isTextList = kind === "text_list";
  // For numbers, parseListField returns null both for an empty list and for a part that isn't an
  // integer, so they need a separate check. Names can't fail to parse.
  const inputProps = useFilterText(
    [value].flat().join(", "),
    (text) => set(name, parseListField(kind, text)),
    isTextList ? undefined : hasInvalidInteger,
  );
  return (
    <FilterInput
      {...inputProps}
      errorMessage="Enter whole numbers, separated by commas"
      onPaste={pasteAsList}
      inputMode="text"
      aria-label={label}
      placeholder={isTextList ? "comma-separated" : "comma-separated numbers"}
    />
  );
}
