/*
 * Shows the search form and passes what the user does to the state from useBrandSearch, keeping
 * none of its own. Edits go through updateForm, and both the name box and the Search button end in
 * submit. The current source decides the rest: whether the mode switch and token cost appear, how
 * the button looks, and which notice explains that searching is unavailable.
 */
import { Search } from "lucide-react";
import { DiscoveryStatusFailure, DiscoveryUnavailableNotice } from "#features/sellers/discovery-notices.tsx";
import { SaveToFolderButton } from "#features/sourcing/save-to-folder.tsx";
import { ensureFullStop } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";
import { SegmentedFilter } from "#ui/filter/segmented-filter.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { BrandCategoryPicker } from "./brand-category-picker.tsx";
import { BrandNameSearchBox } from "./brand-name-search-box.tsx";
import { BRAND_SOURCE_NAMES, toSavedBrandSearch } from "./brand-search.ts";
import type { BrandSearchState } from "./use-brand-search.ts";

const DESCRIPTION = byLayout(
  "Search any brand by name or category, even one nobody in your workspace has seen.",
  "Any brand on Amazon, including ones nobody in your workspace has seen.",
);

/**
 * The const assertion keeps the values as the literals "name" and "category" instead of plain
 * strings, matching BrandSearchMode.
 */
const MODES = [
  { value: "name", label: "By name" },
  { value: "category", label: "By category" },
] as const;

export function BrandSearchPanel({ search }: { search: BrandSearchState }) {
  // form.mode is already forced to "name" when the source is Amazon, so the category picker can
  // appear only with Keepa, the one source that also gets the mode switch.
  const { status, source, isAvailable, form, updateForm, submit, lastSearch, isSearching } = search;
  const isKeepa = source === "keepa";
  // The button hands over form.text in both modes, but submit ignores it in category mode and
  // reads form.category. The save button uses lastSearch, so it saves the search last run and not
  // unsent edits in the form. The cost is looked up by mode, for example brand_search_category,
  // and shows "?" if that entry is missing. The notice waits for status, so it doesn't appear
  // while availability is still loading.
  return (
    <Panel
      aria-label="Brand search"
      title="Find a brand"
      description={String(DESCRIPTION)}
      actions={
        isKeepa && (
          <SegmentedFilter
            label="Search by"
            items={MODES}
            value={form.mode}
            onChange={(mode) => updateForm({ mode })}
          />
        )
      }
      bodyClassName="grid gap-3"
    >
      <div className="flex flex-wrap items-start gap-2">
        <div className="min-w-72 max-w-2xl flex-1">
          {form.mode === "name" ? (
            <BrandNameSearchBox
              value={form.text}
              sourceLabel={BRAND_SOURCE_NAMES[source]}
              onChange={(text) => updateForm({ text })}
              onSubmit={submit}
            />
          ) : (
            <BrandCategoryPicker
              value={form.category}
              disabled={!isAvailable}
              onPick={(category) => updateForm({ category })}
            />
          )}
        </div>
        <Button
          variant={source}
          size="lg"
          loading={isSearching}
          disabled={isSearching || !isAvailable}
          onClick={() => submit(form.text)}
        >
          <Search aria-hidden="true" />
          Search
        </Button>
        {lastSearch && (
          <SaveToFolderButton label="Save search" size="lg" item={toSavedBrandSearch(lastSearch)} />
        )}
        {isKeepa && status && (
          <p className="flex h-9 items-center pl-1 text-ink-3 text-label">
            About {status.costs[`brand_search_${form.mode}`] ?? "?"} tokens per search
          </p>
        )}
      </div>
      <DiscoveryStatusFailure />
      {status && !isAvailable && (
        <DiscoveryUnavailableNotice
          title={
            isKeepa
              ? "Brand search isn't available for this workspace yet"
              : "Amazon catalog search needs a connection"
          }
          reason={ensureFullStop(status[source].reason) || "Not available."}
        >
          {isKeepa ? (
            "No simulated data meanwhile; you can still open and star brands you already know."
          ) : (
            <>
              Connect your Amazon seller account under{" "}
              <Link href="/integrations" className="underline">
                Integrations
              </Link>{" "}
              to search the catalog.
            </>
          )}
        </DiscoveryUnavailableNotice>
      )}
    </Panel>
  );
}
