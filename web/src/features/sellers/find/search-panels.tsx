/*
 * Draws two seller search forms that differ in who holds the state. The full panel is controlled
 * by the finder object: text, filters, messages and the pending flag all come from it, and
 * submitting calls back into it. The quick form keeps its own text and passes only the trimmed
 * value to its callback. Both cancel the browser's own form submission, which would otherwise
 * reload the page.
 */
import { Search, SlidersHorizontal } from "lucide-react";
import { useState } from "react";
import { Button } from "#ui/controls/button.tsx";
import { Input } from "#ui/controls/input.tsx";
import { pasteAsList } from "#ui/controls/paste-as-list.ts";
import { FieldNote } from "#ui/form/form-field.tsx";
import { PAGE_SEARCH_MARK } from "#ui/keyboard/page-keys.ts";
import { Panel } from "#ui/page/panel.tsx";
import { SELLER_FINDER_DEFAULTS } from "./finder-form.ts";
import { SellerFilterFields } from "./seller-filter-fields.tsx";
import type { SellerFinder } from "./use-seller-finder.ts";

interface SellerSearchPanelProps {
  finder: SellerFinder;
  /**
   * Reaches only the filter fields. Whether a search may start depends on `isKeepaOff` instead.
   */
  hasKeepa: boolean;
  isKeepaOff: boolean;
}

/**
 * The Filters button changes only what is displayed: the finder's submit reads the form's values
 * whether or not the fields are shown. Reset filters restores the form's defaults and leaves the
 * search text alone. The `aria-live` paragraph stays mounted while it has no message, because
 * screen readers announce changes inside a live region that already exists, and `empty:absolute`
 * keeps the blank paragraph from taking up a grid row.
 */
export const SellerSearchPanel = ({ finder, hasKeepa, isKeepaOff }: SellerSearchPanelProps) => (
  <Panel
    title="Search sellers"
    description="A seller's name, seller ID or storefront link, or filters over Keepa's seller database."
  >
    <form
      aria-label="Find sellers"
      className="grid gap-2 text-label"
      onSubmit={(event) => {
        event.preventDefault();
        // Repeats the Search button's disabled condition, so a submit event that arrives some
        // other way can't start a second request or one while Keepa is off.
        if (!finder.pending && !isKeepaOff) finder.submit();
      }}
    >
      <div className="flex items-center gap-2">
        <Input
          aria-label="Seller name, ID or storefront link"
          placeholder="Seller name, seller ID or Amazon storefront link"
          autoComplete="off"
          spellCheck={false}
          value={finder.text}
          onChange={(event) => finder.setText(event.target.value)}
          {...PAGE_SEARCH_MARK}
        />
        <Button
          type="button"
          aria-expanded={finder.showsFilters}
          onClick={() => finder.setShowsFilters(!finder.showsFilters)}
        >
          <SlidersHorizontal aria-hidden="true" />
          Filters
        </Button>
        <Button
          type="submit"
          variant="primary"
          loading={finder.pending}
          disabled={finder.pending || isKeepaOff}
        >
          <Search aria-hidden="true" />
          Search
        </Button>
      </div>
      <p aria-live="polite" className="text-ink-2 empty:absolute">
        {finder.lookupSize?.message}
      </p>
      <FieldNote error={finder.error} />
      {finder.hasUnrunSavedSearch && (
        <p className="font-medium text-ink">Your saved search is filled in. Choose Search to run it.</p>
      )}
      <p className="text-ink-3">
        Zanquill looks up IDs and links one by one (1 Keepa token per seller). Names and filters search
        Keepa's seller database, including sellers Zanquill has never seen. Zanquill asks before a search
        spends more.
      </p>
      {finder.showsFilters && (
        <div className="mt-2 grid gap-3.5 border-rule border-t pt-4">
          <SellerFilterFields form={finder.form} hasKeepa={hasKeepa} />
          <Button
            type="button"
            size="sm"
            className="w-fit"
            onClick={() => finder.form.reset(SELLER_FINDER_DEFAULTS)}
          >
            Reset filters
          </Button>
        </div>
      )}
    </form>
  </Panel>
);

interface QuickSellerSearchProps {
  title: string;
  description: string;
  placeholder: string;
  pending: boolean;
  /**
   * Receives trimmed text that is never empty.
   */
  onSearch: (text: string) => void;
}

/**
 * The title serves twice, as the panel heading and as the input's accessible name, so it has to
 * make sense as a field label too.
 */
export function QuickSellerSearch({
  title,
  description,
  placeholder,
  pending,
  onSearch,
}: QuickSellerSearchProps) {
  const [text, setText] = useState("");
  return (
    <Panel title={title} description={description}>
      <form
        className="flex max-w-xl items-center gap-2"
        onSubmit={(event) => {
          event.preventDefault();
          // Input of spaces alone does nothing, and `"  acme "` is passed on as `acme`. The text
          // stays in the field afterwards, ready to be edited for another search.
          if (text.trim()) onSearch(text.trim());
        }}
      >
        <Input
          aria-label={title}
          placeholder={placeholder}
          onPaste={pasteAsList}
          autoComplete="off"
          value={text}
          onChange={(event) => setText(event.target.value)}
          {...PAGE_SEARCH_MARK}
        />
        <Button type="submit" variant="keepa" loading={pending} disabled={!text.trim()}>
          <Search aria-hidden="true" />
          Find
        </Button>
      </form>
    </Panel>
  );
}
