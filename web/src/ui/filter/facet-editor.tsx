/*
 * Renders the controls for changing one facet's value, chosen by the facet's kind: checkboxes,
 * radio buttons or two text fields. The editors hold no state. Each one converts the value it gets
 * to the form it needs, which also covers a missing value or one of another kind, and passes a
 * complete new value to `onChange`.
 */
import { RadioGroup } from "radix-ui";
import { formatInteger } from "#shared/format.ts";
import { Checkbox } from "../controls/checkbox.tsx";
import { Input } from "../controls/input.tsx";
import { Label } from "../controls/label.tsx";
import { useCurrencyLabelFormatter } from "../money/money-currency.tsx";
import {
  FACET_UNIT_AFFIXES,
  type FacetDef,
  type FacetOption,
  type FacetRange,
  type FacetValue,
  getChosenOptions,
  toFacetRange,
  toggleFacetOption,
} from "./facets.ts";

export interface FacetControlProps {
  facet: FacetDef;
  value: FacetValue;
  onChange: (value: FacetValue) => void;
}

export function FacetEditor(props: FacetControlProps) {
  const { kind, options = [] } = props.facet;
  // Ranges come first because they have no options and would otherwise get the message for an
  // empty list.
  if (kind === "range") return <RangeEditor {...props} />;
  if (options.length === 0) return <p className="text-ink-3">No values to filter by yet.</p>;
  return kind === "single" ? <SingleSelectEditor {...props} /> : <MultiSelectEditor {...props} />;
}

/**
 * The list scrolls by itself. It is at most 24rem high, or less if the popover has less room.
 */
const LIST_CLASS =
  "-mx-1.5 flex max-h-[min(24rem,calc(var(--radix-popover-content-available-height)-3rem))] flex-col overflow-y-auto";
const OPTION_CLASS =
  "flex min-h-8.5 w-full shrink-0 items-center gap-2.5 rounded-ctl px-1.5 py-1 text-left text-control outline-focus hover:bg-hover focus-visible:outline-2 focus-visible:-outline-offset-2";

/**
 * A count of 0 is shown. Only a missing count is left out.
 */
const OptionText = ({ label, count }: FacetOption) => (
  <>
    <span className="min-w-0 grow wrap-anywhere">{label}</span>
    {count !== undefined && <span className="text-ink-3">{formatInteger(count)}</span>}
  </>
);

function MultiSelectEditor({ facet, value, onChange }: FacetControlProps) {
  // A single string becomes a list of one and a range becomes an empty list, so `onChange` always
  // gets an array here. For example, choosing "R" when the value is "D" sends ["D", "R"].
  const chosenOptions = getChosenOptions(value);
  return (
    <fieldset aria-label={facet.label} className={LIST_CLASS}>
      {facet.options?.map((option) => (
        <Label key={option.value} className={`${OPTION_CLASS} font-normal text-ink`}>
          <Checkbox
            checked={chosenOptions.includes(option.value)}
            onCheckedChange={() => onChange(toggleFacetOption(chosenOptions, option.value))}
          />
          <OptionText {...option} />
        </Label>
      ))}
    </fieldset>
  );
}

/** Clicking the chosen option again clears it. */
function SingleSelectEditor({ facet, value, onChange }: FacetControlProps) {
  // Null, not undefined, stands for no choice, because Radix would treat undefined as uncontrolled
  // and keep its own state. The group reports no change when the chosen option is clicked again,
  // so each item has its own click handler for that case, which sends null.
  const [chosenOption = null] = getChosenOptions(value);
  return (
    <RadioGroup.Root
      aria-label={facet.label}
      value={chosenOption}
      onValueChange={onChange}
      className={LIST_CLASS}
    >
      {facet.options?.map((option) => (
        <RadioGroup.Item
          key={option.value}
          value={option.value}
          className={OPTION_CLASS}
          onClick={() => option.value === chosenOption && onChange(null)}
        >
          <span className="flex size-4.5 shrink-0 items-center justify-center rounded-pill bg-field inset-ring inset-ring-line-2 in-data-[state=checked]:bg-accent in-data-[state=checked]:inset-ring-0">
            <RadioGroup.Indicator className="size-1.5 rounded-pill bg-on-accent" />
          </span>
          <OptionText {...option} />
        </RadioGroup.Item>
      ))}
    </RadioGroup.Root>
  );
}

function RangeEditor({ facet, value, onChange }: FacetControlProps) {
  // Both ends are always strings here, so the inputs stay controlled even if the facet has no
  // value yet.
  const range = toFacetRange(value);
  const formatCurrencyLabel = useCurrencyLabelFormatter();
  const { prefix, suffix } = FACET_UNIT_AFFIXES[facet.unit ?? "number"];
  // Called as a function and not used as a component: a component defined here would be a new type
  // on every render, so React would remount the input and the user would lose the focus while
  // typing. Each change sends both ends as typed, so typing "10" under "From" with a maximum of
  // "50" sends { min: "10", max: "50" }.
  const renderField = (name: string, end: keyof FacetRange) => (
    <Label className="grid gap-1">
      {name}
      <span className="relative">
        <Affix className="left-3">{formatCurrencyLabel(prefix)}</Affix>
        <Input
          inputMode="decimal"
          autoComplete="off"
          placeholder="Any"
          className={`${prefix && "pl-6.5"} ${suffix && "pr-7.5"}`}
          value={range[end]}
          onChange={(event) => onChange({ ...range, [end]: event.target.value })}
        />
        <Affix className="right-3">{suffix}</Affix>
      </span>
    </Label>
  );
  return (
    <fieldset aria-label={facet.label} className="grid grid-cols-2 gap-2">
      {renderField("From", "min")}
      {renderField("To", "max")}
    </fieldset>
  );
}

/**
 * Lies over the input, so it lets clicks through to the field. It is hidden from screen readers to
 * keep the symbol out of the field's name.
 */
const Affix = ({ className, children }: { className: string; children: string }) => (
  <span
    aria-hidden="true"
    className={`pointer-events-none absolute top-1/2 -translate-y-1/2 font-normal text-control text-ink-3 ${className}`}
  >
    {children}
  </span>
);
