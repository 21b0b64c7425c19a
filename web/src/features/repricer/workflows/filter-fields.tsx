import { repricerApi } from "#core/api/operations/repricer.ts";
import type { WorkflowFilters, WorkflowPreview } from "#core/api/records/repricer-workflows.ts";
import { formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { blankToNull, piecesOf } from "#ui/controls/typed-text.ts";
import { SelectControl, TypedControl } from "../parts/controls.tsx";
import { FieldGroup } from "../parts/field-groups.tsx";
import { useRepricerPreview } from "../parts/requests.ts";
import { wholeOrNull } from "../parts/typed-text.ts";

const MOST_SAMPLES = 8;

const FULFILLMENTS = [
  { value: null, label: "FBA and FBM" },
  { value: "FBA", label: "FBA" },
  { value: "FBM", label: "FBM" },
] as const;

const COSTS = [
  { value: null, label: "Any" },
  { value: true, label: "Known" },
  { value: false, label: "Missing" },
];

const WHOLE = { inputMode: "numeric", parse: wholeOrNull } as const;
const DECIMAL = { inputMode: "decimal", parse: blankToNull } as const;
const LIST = {
  parse: (text: string) => text.split(/[\s,]+/).filter(Boolean),
  show: (list: string[] | null) => list?.join(" ") ?? "",
};
/** Tags can contain spaces, so only commas separate them. */
const TAGS = {
  parse: (text: string) => piecesOf(text, ","),
  show: (list: string[] | null) => list?.join(", ") ?? "",
};

const matchLine = ({ matched, sample }: WorkflowPreview) =>
  `${formatInteger(matched)} listings match` +
  (sample.length > 0
    ? `: ${sample.slice(0, MOST_SAMPLES).join(", ")}${matched > MOST_SAMPLES ? "…" : ""}`
    : "");

export function FilterFields({
  filters,
  onChange,
}: {
  filters: WorkflowFilters;
  onChange: (filters: WorkflowFilters) => void;
}) {
  const preview = useRepricerPreview(repricerApi.previewWorkflow, "Couldn't preview");
  const field = <Name extends keyof WorkflowFilters>(name: Name) => ({
    value: filters[name] ?? null,
    onChange: (value: WorkflowFilters[Name] | null) => onChange({ ...filters, [name]: value }),
  });
  return (
    <FieldGroup name="Filters" title="Which listings (all must match)">
      <TypedControl
        label="SKU pattern"
        hint="* matches anything, e.g. BOOK-*"
        parse={(text) => text || null}
        {...field("sku_pattern")}
        className="col-span-2"
      />
      <SelectControl
        label="Fulfillment"
        options={FULFILLMENTS}
        {...field("fulfillment")}
        className="col-span-2"
      />
      <SelectControl label="Unit cost" options={COSTS} {...field("has_cost")} className="col-span-2" />
      <div className="col-span-full grid grid-cols-4 items-end gap-3">
        <TypedControl label="Inventory age from (days)" {...WHOLE} {...field("inventory_age_min")} />
        <TypedControl label="to (days)" {...WHOLE} {...field("inventory_age_max")} />
        <TypedControl label="Price from" {...DECIMAL} {...field("price_min")} />
        <TypedControl label="to" {...DECIMAL} {...field("price_max")} />
      </div>
      <TypedControl
        label="SKUs"
        hint="Separate with spaces or commas"
        rows={2}
        {...LIST}
        {...field("skus")}
        className="col-span-full"
      />
      <TypedControl label="ASINs" {...LIST} {...field("asins")} />
      <TypedControl label="Tags" hint="Separate with commas" {...TAGS} {...field("tags")} />
      <div className="col-span-full flex items-baseline gap-3">
        <Button
          size="sm"
          loading={preview.pending}
          disabled={preview.pending}
          onClick={() => preview.ask(filters)}
        >
          How many match?
        </Button>
        <p aria-live="polite" className="min-w-0 text-ink-2 text-label">
          {preview.shown && matchLine(preview.shown.answer)}
        </p>
      </div>
    </FieldGroup>
  );
}
