/*
 * Renders the part of the workflow editor that chooses which listings a workflow applies to. The
 * filters live in the parent: an edit in a field is parsed, put into a copy of the filters and
 * handed to onChange, and the new value comes back through props. The component itself holds just
 * the preview request, which sends the filters as they currently stand, saved or not, and shows
 * the number of matches with a few sample SKUs.
 */
import { repricerApi } from "#core/api/operations/repricer.ts";
import type { WorkflowFilters, WorkflowPreview } from "#core/api/records/repricer-workflows.ts";
import { formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { blankToNull, splitAndTrim } from "#ui/controls/typed-text.ts";
import { SelectControl, TypedControl } from "../parts/controls.tsx";
import { FieldGroup } from "../parts/field-groups.tsx";
import { useRepricerPreview } from "../parts/requests.ts";
import { toNumberOrText } from "../parts/typed-text.ts";

const MAX_SAMPLES = 8;

const FULFILLMENTS = [
  { value: null, label: "FBA and FBM" },
  { value: "FBA", label: "FBA" },
  { value: "FBM", label: "FBM" },
] as const;

/**
 * Null means no filter on cost, which differs from false, the filter for listings whose cost is
 * missing.
 */
const COST_OPTIONS = [
  { value: null, label: "Any" },
  { value: true, label: "Known" },
  { value: false, label: "Missing" },
];

const INTEGER_PROPS = { inputMode: "numeric", parse: toNumberOrText } as const;
const DECIMAL_PROPS = { inputMode: "decimal", parse: blankToNull } as const;
/**
 * Spaces, line breaks and commas all separate items, in runs of any length: "B01, B02" becomes
 * ["B01", "B02"]. The filter drops the empty strings that split returns for a leading or trailing
 * separator, so blank text gives an empty list.
 */
const LIST_PROPS = {
  parse: (text: string) => text.split(/[\s,]+/).filter(Boolean),
  format: (list: string[] | null) => list?.join(" ") ?? "",
};
/** Tags can contain spaces, so only commas separate them. */
const TAG_PROPS = {
  parse: (text: string) => splitAndTrim(text, ","),
  format: (list: string[] | null) => list?.join(", ") ?? "",
};

/**
 * The ellipsis depends on the total, not on the sample: 8 matches are listed without it, while 9
 * matches show at most 8 SKUs followed by "…". Without samples, the text ends after the count.
 */
const formatMatches = ({ matched, sample }: WorkflowPreview) =>
  `${formatInteger(matched)} listings match` +
  (sample.length > 0
    ? `: ${sample.slice(0, MAX_SAMPLES).join(", ")}${matched > MAX_SAMPLES ? "…" : ""}`
    : "");

export function FilterFields({
  filters,
  onChange,
}: {
  filters: WorkflowFilters;
  onChange: (filters: WorkflowFilters) => void;
}) {
  const preview = useRepricerPreview(repricerApi.previewWorkflow, "Couldn't preview");
  // Binds a control to one filter by name. An unset filter is passed as null, which is also the
  // value of the "Any" options. The ?? matters here, because || would turn a has_cost of false
  // into null and show "Missing" as "Any".
  const getFieldProps = <Name extends keyof WorkflowFilters>(name: Name) => ({
    value: filters[name] ?? null,
    // Copies the other filters, since onChange replaces the whole object in the parent.
    onChange: (value: WorkflowFilters[Name] | null) => onChange({ ...filters, [name]: value }),
  });
  return (
    <FieldGroup name="Filters" title="Which listings (all must match)">
      <TypedControl
        label="SKU pattern"
        hint="* matches anything, e.g. BOOK-*"
        parse={(text) => text || null}
        {...getFieldProps("sku_pattern")}
        className="col-span-2"
      />
      <SelectControl
        label="Fulfillment"
        options={FULFILLMENTS}
        {...getFieldProps("fulfillment")}
        className="col-span-2"
      />
      <SelectControl
        label="Unit cost"
        options={COST_OPTIONS}
        {...getFieldProps("has_cost")}
        className="col-span-2"
      />
      <div className="col-span-full grid grid-cols-4 items-end gap-3">
        <TypedControl
          label="Inventory age from (days)"
          {...INTEGER_PROPS}
          {...getFieldProps("inventory_age_min")}
        />
        <TypedControl label="to (days)" {...INTEGER_PROPS} {...getFieldProps("inventory_age_max")} />
        <TypedControl label="Price from" {...DECIMAL_PROPS} {...getFieldProps("price_min")} />
        <TypedControl label="to" {...DECIMAL_PROPS} {...getFieldProps("price_max")} />
      </div>
      <TypedControl
        label="SKUs"
        hint="Separate with spaces or commas"
        rows={2}
        {...LIST_PROPS}
        {...getFieldProps("skus")}
        className="col-span-full"
      />
      <TypedControl label="ASINs" {...LIST_PROPS} {...getFieldProps("asins")} />
      <TypedControl label="Tags" hint="Separate with commas" {...TAG_PROPS} {...getFieldProps("tags")} />
      <div className="col-span-full flex items-baseline gap-3">
        <Button
          size="sm"
          loading={preview.pending}
          disabled={preview.pending}
          onClick={() => preview.load(filters)}
        >
          How many match?
        </Button>
        <p aria-live="polite" className="min-w-0 text-ink-2 text-label">
          {preview.latest && formatMatches(preview.latest.data)}
        </p>
      </div>
    </FieldGroup>
  );
}
