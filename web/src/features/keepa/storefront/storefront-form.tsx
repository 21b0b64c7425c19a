/*
 * Draws the storefront inputs: the seller, how many listings to analyze, and a collapsible set of
 * sourcing filters. It is a controlled form: values come in through `inputs`, and edits go out
 * through `onChange` as partial changes that the parent merges. The only state kept here is
 * whether the filters are open. Filter fields are generated from `STOREFRONT_CRITERIA_FIELDS`, so
 * the list that `parseCriteria` reads also decides what is shown.
 */
import { type ReactNode, useId, useState } from "react";
import { Button } from "#ui/controls/button.tsx";
import { Input } from "#ui/controls/input.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { DisclosureChevron } from "../explorer/disclosure-chevron.tsx";
import { CountSelect, FilterInput, FilterNote, RailField } from "../explorer/explorer-layout.tsx";
import { isInvalidFilterNumber } from "../filter-number.ts";
import { parseCriteria, STOREFRONT_CRITERIA_FIELDS, type StorefrontInputs } from "./storefront-inputs.ts";

interface StorefrontFormProps {
  inputs: StorefrontInputs;
  /**
   * The parent merges only the top level, so a change to `filters` must carry the whole object.
   * That is why each filter input spreads the existing filters before setting its own key.
   */
  onChange: (change: Partial<StorefrontInputs>) => void;
  /**
   * Passed in ready-made, so the form needs to know nothing about pending runs or when an analysis
   * is allowed.
   */
  button: ReactNode;
}

export function StorefrontForm({
  inputs: { seller, limit, filters },
  onChange,
  button,
}: StorefrontFormProps) {
  // Closing removes the filter inputs from the page but loses nothing, because their texts live in
  // the parent. Filters also keep applying while hidden.
  const [isOpen, setOpen] = useState(false);
  // Links the toggle's `aria-controls` to the filter section, and stays unique if the form is
  // rendered more than once.
  const filtersId = useId();
  // Counts filled filters only: `min_price` "10" with `max_bsr` " " gives 1. `parseCriteria`
  // returns null when none are filled, hence the `{}`. The count stays on the toggle when the
  // section is closed, so active filters remain noticeable.
  const filledCount = Object.keys(parseCriteria(filters) ?? {}).length;
  return (
    <Panel
      title="Storefront"
      description="A seller ID or storefront URL; the analysis starts by itself."
      className="@container"
      bodyClassName="grid gap-3"
    >
      <div className="grid items-end gap-3 @xl:grid-cols-[1fr_7rem_auto]">
        <RailField label="Seller ID or storefront URL">
          <Input
            placeholder="A1B2C3D4E5F6G7 or https://www.amazon.com/sp?seller=A1B2C3D4E5F6G7"
            autoComplete="off"
            spellCheck={false}
            value={seller}
            onChange={({ target }) => onChange({ seller: target.value })}
          />
        </RailField>
        <RailField label="Analyze first">
          <CountSelect
            aria-label="Analyze first"
            value={limit}
            onChange={(count) => onChange({ limit: count })}
          />
        </RailField>
        {button}
      </div>
      <Button
        variant="plain"
        size="sm"
        className="justify-self-start"
        aria-expanded={isOpen}
        aria-controls={filtersId}
        onClick={() => setOpen(!isOpen)}
      >
        Sourcing filters{" "}
        <span className="font-normal text-ink-2">{filledCount > 0 ? `${filledCount} set` : "optional"}</span>
        <DisclosureChevron />
      </Button>
      {isOpen && (
        <section
          id={filtersId}
          aria-label="Sourcing filters"
          className="grid grid-cols-2 items-start gap-3 @3xl:grid-cols-4"
        >
          {STOREFRONT_CRITERIA_FIELDS.map(([key, label, kind]) => (
            <RailField key={key} label={label}>
              <FilterInput
                aria-label={label}
                value={filters[key] ?? ""}
                isInvalid={isInvalidFilterNumber(filters[key], kind)}
                onChange={({ target }) => onChange({ filters: { ...filters, [key]: target.value } })}
              />
            </RailField>
          ))}
          <FilterNote>
            Only listings that meet every filter are shown as candidates; the rest of the storefront still
            counts in the summary.
          </FilterNote>
        </section>
      )}
    </Panel>
  );
}
