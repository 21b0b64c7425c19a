/*
 * Renders the panel for browsing the filter catalog: section buttons on one side, a search box and
 * the matching field groups on the other. The open section and the search text are local state,
 * while the selection, the catalog query and the setters come from the `finder` object that is
 * passed down. A non-empty search takes precedence over the section: no section button looks
 * pressed, and the section heading and listing filters are hidden. `formKey` is part of the React
 * keys below, so a new value remounts the fields and discards their unsaved text.
 */
import { useDeferredValue, useState } from "react";
import { formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Input } from "#ui/controls/input.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { ChoiceButton } from "../../explorer/choice-button.tsx";
import { countFiltersInSection, FINDER_SECTIONS, filterFieldGroups, sectionOfGroup } from "../sections.ts";
import type { ProductFinder } from "../use-product-finder.ts";
import { FinderCategoryPicker } from "./category-picker.tsx";
import { FinderFieldGroup } from "./field-group.tsx";
import { FinderSimpleField } from "./simple-fields.tsx";

/**
 * The finder panel uses this id for `aria-controls` and to find the search box it focuses, so the
 * element with this id must keep containing the search input.
 */
export const MORE_FILTERS_ID = "finder-more-filters";

/** Lists every field of the catalog, by section or by search. */
export function FinderMoreFilters({ finder }: { finder: ProductFinder }) {
  const { sel, catalogue, formKey } = finder;
  // Holds the section object itself, not its id, so the buttons can find the pressed one by
  // identity.
  const [section, setSection] = useState(FINDER_SECTIONS[0]!);
  const [searchText, setSearchText] = useState("");
  // Deferred, because rendering hundreds of fields would slow down typing.
  const search = useDeferredValue(searchText).trim();

  return (
    <div
      id={MORE_FILTERS_ID}
      className="grid items-start gap-x-6 gap-y-3 border-rule border-t pt-4 @2xl:grid-cols-[12.5rem_minmax(0,1fr)]"
    >
      <nav aria-label="Filter sections" className="grid gap-0.5">
        {FINDER_SECTIONS.map((option) => (
          <ChoiceButton
            key={option.id}
            pressed={!search && option === section}
            count={countFiltersInSection(sel, catalogue.data?.groups ?? [], option.id)}
            onClick={() => {
              // A remaining search would still take precedence over the section, and the click
              // would seem to do nothing.
              setSearchText("");
              setSection(option);
            }}
          >
            {option.title}
          </ChoiceButton>
        ))}
      </nav>
      <div className="grid gap-3">
        <Input
          type="search"
          aria-label="Search filters"
          placeholder={
            catalogue.data
              ? `Search ${formatInteger(catalogue.data.field_count)} Keepa filters`
              : "Search Keepa filters"
          }
          className="max-w-sm"
          value={searchText}
          onChange={({ target }) => setSearchText(target.value)}
        />
        {!search && (
          <div>
            <h3 className="font-semibold text-copy">{section.title}</h3>
            <p className="text-ink-3 text-label">{section.blurb}</p>
          </div>
        )}
        {!search && section.id === "listing" && <ListingFilters key={`listing ${formKey}`} finder={finder} />}
        <FieldCatalogue key={formKey} finder={finder} section={section.id} search={search} />
        <p className="text-ink-3 text-label">
          Every documented Keepa Product Finder field. Prices in $, ratings in stars, dates as dates.
        </p>
      </div>
    </div>
  );
}

/**
 * Filters with their own inputs, shown above the catalog when the "listing" section is open and
 * there is no search. The parent's key for it has a `listing ` prefix because the catalog beside
 * it uses the bare `formKey`, and siblings need different keys.
 */
const ListingFilters = ({
  finder: { sel, setSimple, categoryNames, pickCategory },
}: {
  finder: ProductFinder;
}) => (
  <div className="grid grid-cols-[repeat(auto-fill,minmax(17rem,1fr))] items-start gap-x-5 gap-y-3">
    <FinderCategoryPicker sel={sel} names={categoryNames} onPick={pickCategory} />
    <FinderSimpleField
      sel={sel}
      onSet={setSimple}
      filter="brands"
      label="Brands"
      hint="Only these brands, comma-separated. Keepa's finder can't exclude a brand."
      placeholder="e.g. Acme, Bigco"
    />
    <FinderSimpleField
      sel={sel}
      onSet={setSimple}
      filter="weightMaxLb"
      label="Package weight, at most"
      hint="A proxy for the FBA size tier"
      placeholder="e.g. 2"
      suffix="lb"
    />
  </div>
);

function FieldCatalogue({
  finder: { catalogue, sel, set },
  section,
  search,
}: {
  finder: ProductFinder;
  section: string;
  search: string;
}) {
  // The error count, unlike a current error state, stays above zero during a retry, so the message
  // and its loading button remain instead of giving way to the skeleton. Data that has already
  // loaded takes precedence over a later failure.
  if (!catalogue.data && catalogue.errorUpdateCount > 0) {
    return (
      <div role="alert" className="flex flex-wrap items-center gap-3 text-copy text-negative">
        The Keepa filter list couldn't be loaded. The filters above still work and are kept.
        <Button
          size="sm"
          disabled={catalogue.isFetching}
          loading={catalogue.isFetching}
          onClick={() => catalogue.refetch()}
        >
          Retry
        </Button>
      </div>
    );
  }
  if (!catalogue.data) return <TableSkeleton rows={4} />;

  // A search passes `null` as the section, so it isn't limited to the section that was open.
  const groups = filterFieldGroups(catalogue.data.groups, search ? null : section, search);
  if (groups.length === 0) return <p className="text-copy text-ink-2">No Keepa filter matches “{search}”.</p>;
  return (
    <div className="border-rule border-b">
      {groups.map(({ group, fields }) => {
        // Search results can come from different sections, so the title also names the section, as
        // in “group · section”. The title is the key too: a group therefore remounts when a search
        // starts or ends, and doesn't carry its local state over.
        const title = search ? `${group} · ${sectionOfGroup(group).title}` : group;
        return (
          <FinderFieldGroup
            key={title}
            group={title}
            fields={fields}
            sel={sel}
            set={set}
            forceOpen={search !== ""}
          />
        );
      })}
    </div>
  );
}
